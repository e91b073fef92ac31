// What a value from outside must be. Each check answers the value in the form that it promises, or fails; those of records keep the
// fields that they name and no others.

const MOST_LETTERS = 4_000

export type Check<Value> = (value: unknown) => Value

export const text: Check<string> = value => (typeof value === 'string' ? value : refuse('a text'))

/** A name or title, cut behind more than any has: to make a file's name of millions of letters takes seconds. */
export const shortText: Check<string> = value => text(value).slice(0, MOST_LETTERS)

export const flag: Check<boolean> = value => (typeof value === 'boolean' ? value : refuse('true or false'))

/** A finite one. */
export const number: Check<number> = value => (Number.isFinite(value) ? (value as number) : refuse('a number'))

export const wholeNumber: Check<number> = value => (Number.isSafeInteger(value) ? (value as number) : refuse('a whole number'))

export const bytes: Check<Uint8Array> = value => (value instanceof Uint8Array ? value : refuse('bytes'))

export function oneOf<const Item>(...items: readonly Item[]): Check<Item> {
  return value => (items.includes(value as Item) ? (value as Item) : refuse(`one of ${items.join(', ')}`))
}

export function list<Item>(item: Check<Item>): Check<Item[]> {
  return value => (Array.isArray(value) ? value.map(entry => item(entry)) : refuse('a list'))
}

export function optional<Value>(check: Check<Value>): Check<Value | undefined> {
  return value => (value === undefined ? undefined : check(value))
}

export function nullable<Value>(check: Check<Value>): Check<Value | null> {
  return value => (value === null ? null : check(value))
}

/** Fields that are not given are not in the answer either. */
export function record<Value extends object>(fields: { readonly [Name in keyof Value]-?: Check<Value[Name]> }): Check<Value> {
  return value => {
    if (typeof value !== 'object' || value === null) return refuse('a record')
    const checked: Record<string, unknown> = {}
    for (const [name, check] of Object.entries<Check<unknown>>(fields)) {
      const field = check((value as Record<string, unknown>)[name])
      if (field !== undefined) checked[name] = field
    }
    return checked as Value
  }
}

function refuse(expected: string): never {
  throw new TypeError(`invalid arguments: ${expected} was expected`)
}
