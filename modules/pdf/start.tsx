import type { PdfApi } from '../../bridge'
import { startEditorPage } from '../shared'
import { beginOpening } from './view/open-pdf-file'
import { PdfPage } from './view/PdfPage'

declare global {
  var pdfApi: PdfApi
}

const beginning = beginOpening(pdfApi)
void startEditorPage(pdfApi, () => <PdfPage api={pdfApi} beginning={beginning} />)
