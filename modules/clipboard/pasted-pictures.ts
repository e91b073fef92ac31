// Word processors name the pictures of what they copy by files of their own, which no page may read. The same copy as RTF has them.

const FILES = /^(?:file:|\/|[a-z]:)/i
/** Words and groups before the digits say more about the picture. */
const PICTURES = /\\(png|jpeg)blip(?:\\[a-z]+-?\d*|\{[^{}]*\}|\s)*([\da-f][\da-f\s]*)\}/gi

/** The HTML of a copy, with its pictures in it where they are known. */
export function htmlWithPictures(data: Pick<DataTransfer, 'getData'>): string {
  const html = data.getData('text/html')
  if (!/<img\s/i.test(html)) return html
  const page = new DOMParser().parseFromString(html, 'text/html')
  const images = [...page.querySelectorAll('img')].filter(image => FILES.test(image.getAttribute('src') ?? ''))
  if (images.length === 0) return html
  const pictures = picturesIn(data.getData('text/rtf'))
  // Nobody could tell which is missing.
  if (pictures.length !== images.length) return html
  for (const [index, image] of images.entries()) image.setAttribute('src', pictures[index]!)
  return page.documentElement.outerHTML
}

/** As data URLs. Copies of them for older readers are metafiles. */
function picturesIn(rtf: string): string[] {
  return Array.from(rtf.matchAll(PICTURES), ([, kind, digits]) => `data:image/${kind!.toLowerCase()};base64,${toBase64(digits!)}`)
}

function toBase64(lines: string): string {
  const digits = lines.replaceAll(/\s/g, '')
  const bytes = Uint8Array.from({ length: digits.length >> 1 }, (_, at) => Number.parseInt(digits.slice(at * 2, at * 2 + 2), 16))
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}
