import type { SheetsApi } from '../../bridge'
import { startEditorPage } from '../shared'
import { SheetsPage } from './view/SheetsPage'

declare global {
  var sheetsApi: SheetsApi
}

void startEditorPage(sheetsApi, () => <SheetsPage api={sheetsApi} />)
