import type { Texts } from '../../../page/strings'
import type { AssistantDocument } from '../../assistant'
import type { Store } from '../../shared'
import type { ViewState } from '../desk/view-state'
import type { DocsEditor } from '../editing/editor'
import { insertPictures } from '../editing/pictures'
import type { DocsKey } from '../strings'
import { showFindings, type FindingsDesk } from './playbook-findings'
import { suggestChangesTool } from './suggest-changes'
import { toldPlace } from './told-place'
import { agreedText, toldText } from './told-text'

export interface AssistedDocument {
  api: FindingsDesk['api']
  editor: DocsEditor
  name: string
  view: Store<ViewState>
  t: Texts<DocsKey>
}

export function assistantDocument({ api, editor, name, view, t }: AssistedDocument): AssistantDocument {
  const read = { name, readText: () => toldText(editor), readAgreed: () => agreedText(editor), tellPlace: () => toldPlace(editor) }
  if (editor.isReadOnly) return read
  const onSuggested = (): void => view.change({ isReviewing: true })
  const suggestChanges = suggestChangesTool(editor, { author: t('assistant'), label: t('suggestingChanges'), onSuggested })
  return {
    ...read,
    insertPicture: picture => insertPictures(editor.view, [picture]),
    showFindings: showFindings({ api, editor, view, readText: read.readText, suggestChanges, t }),
    tools: [suggestChanges],
  }
}
