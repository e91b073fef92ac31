// Records say "not set" by leaving a field out, since spreading a field that is undefined would hide an inherited value.

/** The record without its undefined fields. */
export function present<Fields extends object>(record: Fields): Fields {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Fields
}

/** The record without its undefined fields, or nothing when no field is left. */
export function presentOrNone<Fields extends object>(record: Fields): Fields | undefined {
  const fields = present(record)
  return Object.keys(fields).length > 0 ? fields : undefined
}
