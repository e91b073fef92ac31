import type { PlainApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var desktop: PlainApi
}

void startEditorPage(desktop, () => <PlainDocument kind="sheets" api={desktop} />)
