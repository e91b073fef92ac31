import type { Root } from 'react-dom/client'
import type { PdfApi } from '../../../bridge'
import { startEditorPage } from '../../editor'
import type { Beginning } from '../reading/begin-opening'
import { PdfPage } from './PdfPage'

export function showPage(api: PdfApi, beginning: Beginning): Promise<Root> {
  return startEditorPage(api, () => <PdfPage api={api} beginning={beginning} />)
}
