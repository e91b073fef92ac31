import type { PdfApi } from '../../bridge'
import { beginOpening } from './reading/begin-opening'

declare global {
  var pdfApi: PdfApi
}

const beginning = beginOpening(pdfApi)
void import('./view/show-page').then(({ showPage }) => showPage(pdfApi, beginning))
