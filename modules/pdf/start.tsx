import type { PdfApi } from '../../bridge'
import { startEditorPage } from '../shared'
import { PdfPage } from './view/PdfPage'

declare global {
  var pdfApi: PdfApi
}

void startEditorPage(pdfApi, () => <PdfPage api={pdfApi} />)
