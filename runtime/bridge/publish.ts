/*
 * Defines a global that can be neither assigned anew nor deleted; publishing another object under
 * its name throws.
 */
import type { Publish } from './types'

export const publish: Publish = (name, operations) => {
  Object.defineProperty(globalThis, name, { value: Object.freeze(operations), enumerable: true })
}
