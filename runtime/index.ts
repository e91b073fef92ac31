export { createRuntime, type RuntimeOptions } from './create-runtime'
export type * from './types'
