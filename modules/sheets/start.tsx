import type { SheetsApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var sheetsApi: SheetsApi
}

const documentName = async (): Promise<string> => (await sheetsApi.openWorkbook()).name

void startEditorPage(sheetsApi, () => <PlainDocument kind="sheets" api={{ ...sheetsApi, documentName }} />)
