// What the assistant knows of the open document, and may do in it.

import { loosely } from '../../../common'
import type { Texts } from '../../../page/strings'
import { documentHtml, type AssistantDocument } from '../../assistant'
import type { Store } from '../../editor'
import type { ViewState } from '../desk/view-state'
import type { DocsEditor } from '../editing/editor'
import { followPlaces } from '../editing/moved-places'
import { insertPictures } from '../editing/pictures'
import { readWritten } from '../editing/written-text'
import type { DocsKey } from '../strings'
import { answerCommentTool } from './answer-comment'
import { showFindings, type FindingsDesk } from './playbook-findings'
import type { Outcome } from './outcomes'
import { suggestChangesTool } from './suggest-changes'
import { toldPlace } from './told-place'
import { agreedText, asItIs, toldText, type ToldDocument } from './told-text'

/** Below an answer. Each change stands in the text and beside it. */
const MOST_PLACES = 20

export interface AssistedDocument {
  api: FindingsDesk['api']
  editor: DocsEditor
  name: string
  view: Store<ViewState>
  t: Texts<DocsKey>
}

export function assistantDocument({ api, editor, name, view, t }: AssistedDocument): AssistantDocument {
  let answer = {}
  let outcomes: Outcome[] = []
  /** As the model has read it. */
  let given: { document: ToldDocument; leave: () => void } | undefined
  const readText = (): string => {
    // Whoever looks something up after a change still has the text from before it.
    if (outcomes.length === 0 && !editor.isReadOnly) given = { document: asItIs(editor), leave: given?.leave ?? followPlaces() }
    return toldText(editor)
  }
  const read = { name, readText, readAgreed: () => agreedText(editor), tellPlace: () => toldPlace(editor) }
  if (editor.isReadOnly) return read
  const onSuggested = (): void => view.change({ isReviewing: true })
  const signature = {
    author: t('assistant'),
    label: t('suggestingChanges'),
    onSuggested,
    readHtml: (html: string) => readWritten(editor.view, documentHtml(html)),
  }
  const own = {
    ...signature,
    given: () => given?.document,
    answer: () => answer,
    onOutcome: (outcome: Outcome) => void outcomes.push(outcome),
  }
  return {
    ...read,
    insertPicture: picture => insertPictures(editor.view, [picture]),
    showFindings: showFindings({
      api,
      editor,
      view,
      readText: () => toldText(editor),
      suggestChanges: suggestChangesTool(editor, signature),
      t,
    }),
    tools: [suggestChangesTool(editor, own), answerCommentTool(editor, own)],
    endAnswer() {
      const placesOf = (shown: readonly Outcome[]): string => {
        const places = [...new Set(shown.flatMap(({ place }) => place() || []))]
        return [...places.slice(0, MOST_PLACES), ...(places.length > MOST_PLACES ? ['…'] : [])].join(', ')
      }
      const places = placesOf(outcomes.filter(({ isDone }) => isDone))
      const words = placesOf(outcomes.filter((one, index) => !one.isDone && !outcomes.slice(index + 1).some(later => isMended(one, later))))
      answer = {}
      outcomes = []
      given?.leave()
      given = undefined
      return [...(places ? [t('suggestedIn', { places })] : []), ...(words ? [t('notSuggested', { words })] : [])]
    },
  }
}

/** The model has tried again with other words of the same place. */
function isMended({ old, call }: Outcome, later: Outcome): boolean {
  const [failed, done] = [old, later.old].map(
    text =>
      new Set(
        loosely(text)
          .toLowerCase()
          .match(/[\p{L}\p{N}]+/gu),
      ),
  )
  const common = [...done!].filter(word => failed!.has(word)).length
  return later.isDone && later.call !== call && common > 0 && common >= Math.min(failed!.size, done!.size) / 2
}
