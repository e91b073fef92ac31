export { linkFrame } from './frame-link'
export { LiveScreen, type ScreenOptions } from './screen'
export type { Screen } from './types'
