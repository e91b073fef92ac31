/*
 * Hands the global `sheetsApi` to the editor page, with a function that renders `SheetsPage`.
 */
import type { SheetsApi } from '../../bridge'
import { startEditorPage } from '../editor'
import { SheetsPage } from './view/SheetsPage'

declare global {
  var sheetsApi: SheetsApi
}

void startEditorPage(sheetsApi, () => <SheetsPage api={sheetsApi} />)
