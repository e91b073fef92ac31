// The page's editor over a workbook in the real host, without its window.

import { SheetsEditor, type EditorOptions } from '../../modules/sheets/editor/sheets-editor'
import { saveRequest } from '../../modules/sheets/model/save-request'
import { resultsFor } from '../../modules/sheets/saving/formula-values'
import { withChartsNow } from '../../modules/sheets/saving/saved-charts'
import { SHEETS } from '../../main/hosts/sheets/channels'
import type { SheetsDesk } from './sheets-desk'

const PATIENCE_MS = 120_000
const FORMAT = { separators: { decimal: '.', group: ',' } }

/** With all sheets read. Of a refusal, `showError` gets the code. */
export async function openSheetsEditor(
  desk: SheetsDesk,
  path: string,
  showError: (message: string) => void = () => undefined,
): Promise<SheetsEditor> {
  const tab = await desk.openTab(path)
  const api = new Proxy(
    {},
    {
      get:
        (_, name) =>
        (...args: never[]) =>
          name in SHEETS.messages ? tab.tell(name as never, ...(args as never)) : tab.ask(name as never, ...(args as never)),
    },
  ) as EditorOptions['api']
  const record = await tab.ask('openWorkbook')
  const editor = new SheetsEditor({ api, record, format: () => FORMAT, showError, refusalText: ({ code }) => code })
  await Promise.all(record.sheets.map(({ id }) => editor.file.load(id)))
  return editor
}

/** Into its own file, with all results, however long a busy machine takes for them. */
export async function saveSheetsEditor(editor: SheetsEditor): Promise<void> {
  const { workbook } = editor.snapshot
  const request = saveRequest(await withChartsNow(editor, workbook), editor.file)
  const reply = await editor.api.save({ ...request, restoreWriteBack: true, ...(await resultsFor(editor, workbook, PATIENCE_MS)) }, true)
  if (reply.canceled) throw new Error(reply.refused?.code ?? 'nothing was saved')
}
