import type { TextParams } from '../../../common'
import type { AssistantDocument } from '../../assistant'
import type { DocsEditor } from '../editing/editor'
import { insertPictures } from '../editing/pictures'
import type { DocsKey } from '../strings'
import { suggestChangesTool } from './suggest-changes'
import { toldPlace } from './told-place'
import { toldText } from './told-text'

export interface AssistedDocument {
  editor: DocsEditor
  name: string
  t: (key: DocsKey, params?: TextParams) => string
  /** There are changes to decide on. */
  onSuggested: () => void
}

export function assistantDocument({ editor, name, t, onSuggested }: AssistedDocument): AssistantDocument {
  const read = { name, readText: () => toldText(editor), tellPlace: () => toldPlace(editor) }
  if (editor.isReadOnly) return read
  return {
    ...read,
    insertPicture: picture => insertPictures(editor.view, [picture]),
    tools: [suggestChangesTool(editor, { author: t('assistant'), label: t('suggestingChanges'), onSuggested })],
  }
}
