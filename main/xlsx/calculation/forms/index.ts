import type { Form } from '../scope'
import { CHOICES } from './choices'
import { LAMBDAS } from './lambdas'
import { REFERENCES } from './references'

export { CHOICES } from './choices'
export { areaOf } from './references'

/** By their English names, in capital letters. */
export const FORMS: ReadonlyMap<string, Form> = new Map(Object.entries({ ...CHOICES, ...LAMBDAS, ...REFERENCES }))
