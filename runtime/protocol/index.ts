export { BrowserStartError, endForgotten, startBrowser, type Browser, type BrowserEnd } from './browser'
export { ProtocolError, ignoreGone, type Session } from './client'
