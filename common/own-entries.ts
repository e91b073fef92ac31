/** A table that is asked with words from files: what every object inherits, such as "constructor", is none of its keys. */
export function tableOf<Value>(rows: Record<string, Value>): Partial<Record<string, Value>> {
  return Object.assign(Object.create(null) as Partial<Record<string, Value>>, rows)
}
