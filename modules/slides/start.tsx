import type { PlainApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var slidesApi: PlainApi
}

void startEditorPage(slidesApi, () => <PlainDocument kind="slides" api={slidesApi} />)
