// Records say "not set" by leaving a field out, since spreading a field that is undefined would hide an inherited value.

/** The record without its undefined fields. */
export function present<Fields extends object>(record: Fields): Fields {
  return presentOrNone(record) ?? ({} as Fields)
}

/** The record without its undefined fields, or nothing when no field is left. */
export function presentOrNone<Fields extends object>(record: Fields): Fields | undefined {
  let fields: Fields | undefined
  for (const name in record) if (record[name] !== undefined) (fields ??= {} as Fields)[name] = record[name]
  return fields
}
