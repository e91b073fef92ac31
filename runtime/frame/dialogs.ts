// What the main process can ask the user in this window.

import type { RuntimeTexts } from '../texts'
import { answer } from './document'
import { type FileDialog, pickFiles } from './file-dialog'
import { setLanguage } from './language'
import { type MessageBox, messageIsOver, showMessage } from './message-box'
import { type PrintDialog, askForPrintOrder } from './print-dialog'

export function startDialogs(): void {
  // Wraps a dialog so that the texts sent along with the question are set before anything is
  // drawn. The dialog itself receives only what was asked.
  const offer = <Asked, Answer>(name: string, show: (asked: Asked) => Promise<Answer>): void =>
    answer(name, (asked: Asked, texts: RuntimeTexts) => {
      setLanguage(texts)
      return show(asked)
    })
  offer<MessageBox, number>('dialogs.message', showMessage)
  // Registered without the wrapper, because this call brings only the number of a message and no
  // texts.
  answer('dialogs.messageIsOver', messageIsOver)
  offer<FileDialog, readonly string[]>('dialogs.files', pickFiles)
  offer<PrintDialog, unknown>('dialogs.print', askForPrintOrder)
}
