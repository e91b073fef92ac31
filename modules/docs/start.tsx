import type { DocsApi } from '../../bridge'
import { startEditorPage } from '../shared'
import { DocsPage } from './view/DocsPage'

declare global {
  var desktopApi: DocsApi
}

void startEditorPage(desktopApi, () => <DocsPage api={desktopApi} />)
