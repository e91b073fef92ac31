export { createRuntime } from './create-runtime'
export { tellFailedStart } from './failed-start'
export type * from './types'
