// Carries messages between a page and the main process. Their text crosses through the browser; bytes in them are taken out and
// cross by themselves, the large ones through a socket.

type Path = (string | number)[]

/** Bytes that were taken out of a message; without a parcel, the place of an `undefined`, which JSON does not know. */
interface Taken {
  path: Path
  parcel?: number
}

interface Letter<Message> {
  message: Message
  taken?: Taken[]
}

/** `letter`: a long one crosses as bytes, and this is the parcel that holds it. */
type Envelope<Message> = Letter<Message> | { letter: number } | { parcel: number; base64: string }

export interface Wire<Out> {
  send(message: Out): void
  receiveText(text: string): void
  receiveBytes(parcel: number, bytes: Uint8Array): void
  /** From now on large bytes go this way; those that have waited go at once. */
  setBytesRoad(send: (parcel: number, bytes: Uint8Array) => void): void
  /** Large bytes go with the text: slow, but always there. */
  useTextForBytes(): void
  /** Forgets what is under way, and the road: another document has taken the other end. */
  reset(): void
}

interface WireOptions<In> {
  sendText(text: string): void
  receive(message: In): void
  /** Large bytes wait for a road, here or on the other side. */
  bytesWait?(): void
  /** Numbers must not meet those of an earlier document in the same page. */
  firstParcel: number
}

/** Bytes up to this size are as fast within the text. */
const SMALL_BYTES = 16_384

/** In characters. A browser that is sent more than 100 MB at once hangs up for good, and quotes grow on their way. */
const LONG_TEXT = 8_000_000

/** Messages are received in the order in which they were sent, also when one waits for its bytes. */
export function createWire<In extends object, Out extends object>(options: WireOptions<In>): Wire<Out> {
  const arrived = new Map<number, Uint8Array>()
  const leaving = new Map<number, Uint8Array>()
  let queue: (Letter<In> | { letter: number })[] = []
  let bytesRoad: ((parcel: number, bytes: Uint8Array) => void) | undefined
  let lastParcel = options.firstParcel

  const sendAsText = (parcel: number, bytes: Uint8Array): void =>
    options.sendText(JSON.stringify({ parcel, base64: toBase64(bytes) } satisfies Envelope<Out>))

  const deliver = (): void => {
    while (queue.length > 0) {
      const first = queue[0]!
      if ('letter' in first) {
        const bytes = arrived.get(first.letter)
        if (!bytes) return options.bytesWait?.()
        arrived.delete(first.letter)
        queue[0] = JSON.parse(new TextDecoder().decode(bytes)) as Letter<In>
        continue
      }
      const { message, taken = [] } = first
      if (taken.some(({ parcel }) => parcel !== undefined && !arrived.has(parcel))) return options.bytesWait?.()
      queue.shift()
      for (const { path, parcel } of taken) putBack(message, path, parcel === undefined ? undefined : arrived.get(parcel))
      for (const { parcel } of taken) arrived.delete(parcel!)
      options.receive(message)
    }
  }

  const sendBytes = (parcel: number, bytes: Uint8Array): void => {
    if (bytesRoad) bytesRoad(parcel, bytes)
    else leaving.set(parcel, bytes)
  }

  const setBytesRoad = (send: (parcel: number, bytes: Uint8Array) => void): void => {
    bytesRoad = send
    for (const [parcel, bytes] of leaving) send(parcel, bytes)
    leaving.clear()
  }

  return {
    send: message => {
      const taken: Taken[] = []
      const plain = takeOut(message, [], (path, bytes) => {
        if (!bytes) return void taken.push({ path })
        taken.push({ path, parcel: ++lastParcel })
        if (bytes.length <= SMALL_BYTES) sendAsText(lastParcel, bytes)
        // The sender may change them before they have left.
        else sendBytes(lastParcel, new Uint8Array(bytes))
      }) as Out
      const text = JSON.stringify({ message: plain, ...(taken.length > 0 && { taken }) } satisfies Envelope<Out>)
      if (text.length <= LONG_TEXT) options.sendText(text)
      else {
        sendBytes(++lastParcel, new TextEncoder().encode(text))
        options.sendText(JSON.stringify({ letter: lastParcel } satisfies Envelope<Out>))
      }
      if (leaving.size > 0) options.bytesWait?.()
    },
    receiveText: text => {
      const envelope = JSON.parse(text) as Envelope<In>
      if ('parcel' in envelope) arrived.set(envelope.parcel, fromBase64(envelope.base64))
      else queue.push(envelope)
      deliver()
    },
    receiveBytes: (parcel, bytes) => {
      arrived.set(parcel, bytes)
      deliver()
    },
    setBytesRoad,
    useTextForBytes: () => setBytesRoad(sendAsText),
    reset: () => {
      queue = []
      leaving.clear()
      bytesRoad = undefined
    },
  }
}

/** As text they would become something else: an empty object, or a string. */
const NOT_CARRIED = /^\[object (?:Date|Map|Set|ArrayBuffer|Blob|File|\w+Array)\]$/

/** A copy that holds nothing but plain data; what holds no bytes is not copied. */
function takeOut(value: unknown, path: Path, take: (path: Path, bytes?: Uint8Array) => void): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Uint8Array) {
    take(path, value)
    return null
  }
  const kind = Object.prototype.toString.call(value)
  if (NOT_CARRIED.test(kind)) throw new TypeError(`${kind} cannot cross between a page and the main process (at ${path.join('.')})`)
  let copy: Record<string | number, unknown> | undefined
  const isList = Array.isArray(value)
  for (const key of Object.keys(value)) {
    const name = isList ? Number(key) : key
    const old = (value as Record<string, unknown>)[key]
    if (old === undefined && isList) take([...path, name])
    const plain = typeof old === 'object' ? takeOut(old, [...path, name], take) : old
    if (plain !== old) (copy ??= (isList ? [...value] : { ...value }) as Record<string, unknown>)[name] = plain
  }
  return copy ?? value
}

function putBack(message: object, path: Path, value: unknown): void {
  const holder = path.slice(0, -1).reduce<unknown>((inner, key) => ownValue(inner, key), message)
  const key = path.at(-1)!
  if (ownValue(holder, key) !== undefined) (holder as Record<string | number, unknown>)[key] = value
}

/** The other side may be a page that lies: a path must not lead into a prototype. */
function ownValue(holder: unknown, key: string | number): unknown {
  return typeof holder === 'object' && holder !== null && Object.hasOwn(holder, key) ? (holder as Record<string, unknown>)[key] : undefined
}

function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let from = 0; from < bytes.length; from += 8_192) text += String.fromCharCode(...bytes.subarray(from, from + 8_192))
  return btoa(text)
}

function fromBase64(text: string): Uint8Array {
  return Uint8Array.from(atob(text), character => character.charCodeAt(0))
}
