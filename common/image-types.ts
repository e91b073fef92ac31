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

const SIGNATURES: readonly (readonly [RegExp, string])[] = [
  [/^\x89PNG\r\n\x1a\n/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8[79]a/, 'image/gif'],
  [/^RIFF[^]{4}WEBP/, 'image/webp'],
  [/^[^]{4}ftypavi[fs]/, 'image/avif'],
]

/** What the bytes are, whatever anybody says of them; nothing for what is no picture of the web. */
export function pictureTypeOf(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1]
}
