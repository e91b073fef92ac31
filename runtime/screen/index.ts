export { linkFrame } from './frame-link'
export { mayInterrupt } from './interruptions'
export { LiveScreen, type ScreenOptions } from './screen'
export type { Screen } from './types'
