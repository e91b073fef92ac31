/** Undefined while the selected things differ. */
export function common<Value>(values: readonly Value[]): Value | undefined {
  return values.every(value => value === values[0]) ? values[0] : undefined
}
