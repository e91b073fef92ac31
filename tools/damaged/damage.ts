// Damages files as disks, programs and attackers do. The same numbers damage alike.

import { ZipArchive } from '../../main/files/zip'

/** A number below the one that is given. */
export type Numbers = (below: number) => number

export interface Damaged {
  /** What was done to it. */
  how: string
  bytes: Uint8Array
  /** Part of it lies deeper than anybody reads. It stays in the file. */
  isDeep?: boolean
}

const DEEP = 5_000
const MANY = 20_000
const MOST_LETTERS = 16_000_000
const HUGE_NUMBERS = ['0', '-1', '2147483647', '-2147483648', '4294967296', '1e308', '99999999999999999999', 'NaN', '']
const IS_TEXT = /\.(?:xml|rels|vml)$/i

export async function damagedArchive(bytes: Uint8Array, random: Numbers): Promise<Damaged> {
  if (random(4) === 0) return damagedBytes(bytes, random)
  const zip = ZipArchive.open(bytes)
  const texts = zip.entries().filter(({ path }) => IS_TEXT.test(path))
  // The content counts more than what stands around it.
  const [path, other] = Array.from({ length: 2 }, () => texts[Math.min(random(texts.length), random(texts.length))]!.path) as [
    string,
    string,
  ]
  const xml = (await zip.text(path))!
  const damages: (() => string | Promise<string>)[] = [
    () => (zip.set(path, cutOff(xml, random)), 'cut off'),
    () => (zip.set(path, without(xml, random)), 'with a hole'),
    () => (zip.set(path, nested(xml, random)), `${DEEP} elements deep`),
    () => (zip.set(path, repeated(xml, random)), 'with an element many times'),
    () => (zip.set(path, otherNumbers(xml, random)), 'with other numbers'),
    () => (zip.set(path, otherNumbers(xml, random)), 'with other numbers'),
    () => (zip.remove(path), 'missing'),
    async () => {
      zip.set(path, (await zip.text(other))!)
      zip.set(other, xml)
      return `and ${other} in each other's place`
    },
  ]
  const how = await damages[random(damages.length)]!()
  return { how: `${path} ${how}`, bytes: await zip.write(), isDeep: how.endsWith('deep') }
}

export function damagedBytes(bytes: Uint8Array, random: Numbers): Damaged {
  const changed = Uint8Array.from(bytes)
  const at = random(changed.length)
  switch (random(5)) {
    case 0:
      return { how: `cut off at ${at}`, bytes: changed.slice(0, at) }
    case 1:
      return { how: `zeros at ${at}`, bytes: changed.fill(0, at, at + 1 + random(4_096)) }
    case 2: {
      const length = 1 + random(Math.min(100_000, bytes.length))
      return {
        how: `${length} bytes twice at ${at}`,
        bytes: Buffer.concat([bytes.subarray(0, at), bytes.subarray(Math.max(0, at - length))]),
      }
    }
    case 3: {
      const places = Array.from({ length: 1 + random(4) }, () => random(Math.max(1, changed.length - 4)))
      const view = new DataView(changed.buffer)
      for (const place of places) view.setUint32(place, [0, 0xffffffff, 0x7fffffff, 0xffff, 0x80000000][random(5)]!, random(2) === 0)
      return { how: `other numbers at ${places.join(', ')}`, bytes: changed }
    }
    default: {
      const places = Array.from({ length: 1 + random(20) }, () => random(changed.length))
      for (const place of places) changed[place] = random(256)
      return { how: `other bytes at ${places.join(', ')}`, bytes: changed }
    }
  }
}

/** Text with marks of its own, such as Markdown. */
export function damagedText(bytes: Uint8Array, random: Numbers): Damaged {
  if (random(3) === 0) return damagedBytes(bytes, random)
  const text = Buffer.from(bytes).toString()
  const at = random(text.length)
  // What the text itself uses, as much of it as one likes.
  const piece = text.slice(at, at + 1 + random(12))
  const count = [100, DEEP, 100_000][random(3)]!
  return {
    how: `${JSON.stringify(piece)} ${count} times at ${at}`,
    bytes: Buffer.from(text.slice(0, at) + piece.repeat(count) + text.slice(at)),
  }
}

function cutOff(xml: string, random: Numbers): string {
  return xml.slice(0, random(xml.length))
}

function without(xml: string, random: Numbers): string {
  const at = random(xml.length)
  return xml.slice(0, at) + xml.slice(at + 1 + random(300))
}

function nested(xml: string, random: Numbers): string {
  const tags = [...xml.matchAll(/<([\w:]+)(?: [^<>]*)?(?<!\/)>/g)]
  const [tag, place] = [tags[random(tags.length)], tags[random(tags.length)]]
  if (!tag || !place) return ''
  const at = place.index + place[0].length
  return xml.slice(0, at) + tag[0].repeat(DEEP) + `</${tag[1]}>`.repeat(DEEP) + xml.slice(at)
}

function repeated(xml: string, random: Numbers): string {
  const elements = [...xml.matchAll(/<([\w:]+)(?: [^<>]*)?(?:\/>|>(?:(?!<\1[ >])[^]){0,2000}?<\/\1>)/g)]
  const element = elements[random(elements.length)]
  if (!element) return ''
  const end = element.index + element[0].length
  return xml.slice(0, end) + element[0].repeat(Math.min(MANY, Math.ceil(MOST_LETTERS / element[0].length))) + xml.slice(end)
}

function otherNumbers(xml: string, random: Numbers): string {
  const numbers = [...xml.matchAll(/(?<=["'>])-?\d+(?:\.\d+)?(?=["'<])/g)]
  let changed = xml
  for (const { index, 0: number } of numbers.filter(() => random(Math.max(1, numbers.length >> 2)) === 0).toReversed()) {
    changed = changed.slice(0, index) + HUGE_NUMBERS[random(HUGE_NUMBERS.length)]! + changed.slice(index + number.length)
  }
  return changed
}
