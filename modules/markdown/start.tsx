import type { PlainApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var markdownApi: PlainApi
}

void startEditorPage(markdownApi, () => <PlainDocument kind="markdown" api={markdownApi} />)
