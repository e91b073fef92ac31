// Tables that are asked with words of users and files: what every object inherits, such as "constructor", is none of their keys.

export function tableOf<Value>(rows: Record<string, Value>): Partial<Record<string, Value>> {
  return Object.assign(Object.create(null) as Partial<Record<string, Value>>, rows)
}

/** Of a record that has come from elsewhere, and so inherits like any other. */
export function ownEntry<Value>(record: Readonly<Record<string, Value>> | undefined, name: string): Value | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined
}
