// What the assistant knows of the document, and what it may do there.

import { textsOf } from '../../../page/strings'
import type { AssistantDocument } from '../../assistant'
import type { PdfDesk } from '../desk/desk'
import { PDF_STRINGS } from '../strings'
import { answerCommentTool } from './answer-comment'
import { arrangePagesTool } from './arrange-pages'
import { changeWordsTool } from './change-words'
import { DocumentAnswer } from './document-answer'
import { fillFormTool } from './fill-form'
import { markWordsTool } from './mark-words'
import { toldPlace, toldText } from './told-text'

const t = textsOf(PDF_STRINGS)

/**
 * All tools share one DocumentAnswer, so page numbers, the step to take back and the list of
 * changed pages carry over from call to call.
 */
export function assistantDocument(desk: PdfDesk): AssistantDocument {
  const answer = new DocumentAnswer(desk)
  const context = { desk, answer, t }
  const tools = [markWordsTool, answerCommentTool, changeWordsTool, fillFormTool, arrangePagesTool].map(make => make(context))
  return {
    name: desk.name,
    // The page order is noted along with the text, because later calls are checked against it.
    readText(running) {
      answer.tellPages()
      return toldText(desk, running)
    },
    tellPlace: () => toldPlace(desk),
    tools: tools.map(tool => ({
      ...tool,
      run(input, running) {
        // This has to come before the tool runs: with a new `running`, the numbers told last
        // become the valid ones, while calls of the same one keep theirs.
        answer.begin(running)
        return tool.run(input, running)
      },
    })),
    // Ending also clears the record, so the next answer starts with no changed pages.
    endAnswer() {
      const pages = answer.end().map(number => t('page', { number }))
      return pages.length > 0 ? [t('changedPages', { pages: pages.join(', ') })] : []
    },
  }
}
