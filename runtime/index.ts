export { createRuntime } from './create-runtime'
export type * from './types'
