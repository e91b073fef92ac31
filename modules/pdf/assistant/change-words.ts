/*
 * Replaces words that the model quotes in a paragraph of a page. A call waits for the user to stop
 * writing, finds the quote in the text as it reads after earlier changes, and builds the
 * paragraph's whole new text around it. The api checks that text before answer.change stores it,
 * and a second look at the page tells whether it now covers other words. Search and splicing both
 * go by wordsNow, so the found places fit the text that is cut.
 */
import { textsOf } from '../../../page/strings'
import type { AssistantTool } from '../../assistant'
import { isOnlyMoved, textEditsOf } from '../content/content-changes'
import { reasonText } from '../content/reasons'
import { joinLines } from '../content/wrap-text'
import { keepText, rewritten, textNow } from '../in-place/edit-text'
import { coversOthers, giveRoom, shownTexts, type ShownText } from '../in-place/shown-texts'
import { PDF_STRINGS, type PdfKey } from '../strings'
import { findAcross, findQuoted } from './found-words'
import { PAGE, type ToolContext } from './tool-context'

const LOOK_AGAIN_MS = 200
const tell = textsOf(PDF_STRINGS)

export function changeWordsTool({ answer, desk, t }: ToolContext): AssistantTool {
  const { api, blocks, marking, texts, view } = desk
  const isWriting = (): boolean => view.snapshot.editing?.kind === 'text' && view.snapshot.editing.isWriting
  return {
    name: 'change_words',
    label: t('changingDocument'),
    description:
      'Changes words on a page, which look as the old ones. For single words, numbers and sentences: a page has little room. It leaves no ' +
      'trace, as a tracked change would.',
    inputSchema: {
      type: 'object',
      properties: {
        page: PAGE,
        old: { type: 'string', description: 'Words of one paragraph, as they stand there' },
        new: { type: 'string', description: 'What is to stand there instead. Empty where they are to go' },
      },
      required: ['page', 'old', 'new'],
    },
    async run({ page, old, new: next }, running) {
      const index = answer.page(Number(page))
      const refuse = (reason: PdfKey): never => {
        throw new Error(`Nothing was changed: ${tell(reason)}`)
      }
      if ((await texts.read(index)).isScan) refuse('scanNotEdited')
      // What he is writing would come back over it.
      if (isWriting()) await running.waitForUser(untilNot(() => isWriting() && !running.stopped.aborted))
      // Read only after the wait, since what the user wrote meanwhile may have changed these
      // texts.
      const shown = shownTexts(index, await blocks.read(index), marking.changes.texts)
      const [quoted, wanted] = [String(old), String(next)]
      // A quote across paragraphs is tried first. Such a find can bring its own `next`, the part
      // of the new words that belongs to the one paragraph that changes.
      const { text, start, end, ...found } =
        findAcross(shown.all, wordsNow, quoted, wanted) ?? findQuoted(shown.all, wordsNow, quoted, `on page ${String(page)}`)
      const before = await textNow(desk, index, shown.text, text.block)
      // The return lets the compiler narrow `before`; a bare call of this arrow function would
      // not.
      if ('reason' in before) return refuse(before.reason)
      const words = wordsNow(text)
      // In "Rent 900 EUR", "900" runs from 5 to 8, so the new text is "Rent " + "950" + " EUR".
      const change = rewritten(desk, before, words.slice(0, start) + ('next' in found ? found.next : wanted) + words.slice(end))
      // Checked ahead of answer.change, so a refusal neither opens a step nor marks the page as
      // changed.
      const refused = (await api.checkTextEdits(textEditsOf(change))).find(({ reason }) => reason !== null)
      if (refused) refuse(reasonText(refused, change.newText))
      await answer.change([index], async () => {
        keepText(desk, change)
        await giveRoom(desk, change)
      })
      const now = shownTexts(index, await blocks.read(index), marking.changes.texts)
      // The stored change is looked up by its id, as it may differ from the one made above once
      // room was given.
      const kept = now.all.find(({ id }) => id === change.id)?.change ?? change
      const covers = coversOthers(kept, now) ? '\nIt has no room there, and covers other words: say it in fewer ones' : ''
      return change.newText ? `The paragraph reads: ${change.newText}${covers}` : 'The paragraph is gone'
    },
  }
}

function wordsNow({ block, change }: ShownText): string {
  // A paragraph that was only moved still has the words of its block.
  return change && !isOnlyMoved(change) ? change.newText : joinLines(block.lines.map(({ text }) => text))
}

async function untilNot(isSo: () => boolean): Promise<void> {
  while (isSo()) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
}
