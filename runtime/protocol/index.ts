export { startBrowser, BrowserMissingError, type Browser, type BrowserOptions } from './browser'
export { ProtocolError, type Session } from './client'
