import type { DocsApi } from '../../bridge'
import { readAhead } from './engine/read-ahead'

declare global {
  var desktopApi: DocsApi
}

const { api, engine } = readAhead(desktopApi)
const { showPage } = await import('./view/show-page')
await showPage(api, engine)
