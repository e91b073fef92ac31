export { link } from './link'
export { publish } from './publish'
export type { PageLink, Publish } from './types'
