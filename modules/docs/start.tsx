import type { PlainApi } from '../../bridge'
import { PlainDocument, startEditorPage } from '../shared'

declare global {
  var desktopApi: PlainApi
}

void startEditorPage(desktopApi, () => <PlainDocument kind="docs" api={desktopApi} />)
