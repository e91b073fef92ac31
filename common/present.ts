// Records say "not set" by leaving a field out, since spreading a field that is undefined would hide an inherited value.

/** The record without its undefined fields. */
export function present<Fields extends object>(record: Fields): Fields {
  return presentOrNone(record) ?? ({} as Fields)
}

/** The fields of all these records that are not undefined. Where many are made, this is far faster than to spread one after another. */
export function joined<Fields extends object>(...records: Partial<Fields>[]): Fields {
  return presentOrNone(...(records as Fields[])) ?? ({} as Fields)
}

/** The same, or nothing when no field is left. */
export function presentOrNone<Fields extends object>(...records: Fields[]): Fields | undefined {
  let fields: Fields | undefined
  for (const record of records) {
    for (const name in record) if (record[name] !== undefined) (fields ??= {} as Fields)[name] = record[name]
  }
  return fields
}
