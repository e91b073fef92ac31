// What the assistant does in a workbook, without a window or a model.

import type { Desk } from '../../modules/sheets/desk/desk'
import { Turns } from '../../modules/sheets/selection/turns'
import type { SheetsEditor } from '../../modules/sheets/editor/sheets-editor'
import { valueWriting } from '../../main/xlsx/number-format'
import { runTool, type AssistantDocument } from '../../modules/assistant'
import { assistantDocument } from '../../modules/sheets/assistant/assistant-document'

const RUNNING = { stopped: new AbortController().signal, stop: () => undefined, say: () => undefined, waitForUser: async () => undefined }

export interface AssistedWorkbook {
  document: AssistantDocument
  /** Each call is a turn of its own. Answers whether it was taken, and what the model hears. */
  readonly call: (name: string, input: object) => Promise<{ output: string; isError?: true }>
}

export function assistedWorkbook(editor: SheetsEditor): AssistedWorkbook {
  const entry = { hasKeys: false, snapshot: { isOpen: false }, commit: () => true }
  const desk = { editor, entry, rules: () => valueWriting('en'), t: (key: string) => key, turns: new Turns(), session: { title: 'Fees' } }
  const document = assistantDocument(desk as never as Desk)
  return {
    document,
    call: async (name, input) => {
      const told = await runTool(document.tools!, { id: '1', name, input }, { ...RUNNING })
      await editor.calculation.accepted()
      return told
    },
  }
}
