export { startBrowser, BrowserStartError, type Browser, type BrowserOptions } from './browser'
export { ProtocolError, ignoreGone, type Session } from './client'
