/** For fields whose lines end with Enter. The key beside it is another one on macOS. */
export function endsWriting({ key, ctrlKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>): boolean {
  return key === 'Escape' || (key === 'Enter' && (ctrlKey || metaKey))
}
