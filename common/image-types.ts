// The kinds of pictures that browsers show, by the extension of their files. Which of them are taken is for each feature to say.

const TYPES = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['bmp', 'image/bmp'],
  ['avif', 'image/avif'],
])

/** In lower case, without the point. Nothing for other files, and for pictures that are not taken. */
export function imageTypeOf(extension: string, taken: readonly string[] = [...TYPES.keys()]): string | undefined {
  return taken.includes(extension) ? TYPES.get(extension) : undefined
}
