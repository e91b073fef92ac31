import type { PlainApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var pdfApi: PlainApi
}

void startEditorPage(pdfApi, () => <PlainDocument kind="pdf" api={pdfApi} />)
