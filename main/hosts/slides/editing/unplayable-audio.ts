// Films whose sound the browser cannot play, found by the sample formats of their sound tracks.

const UNPLAYABLE = ['ac-3', 'ec-3', 'ac-4', 'dtsc', 'dtse', 'dtsh', 'dtsl', 'dtsx', 'alac', 'mlpa', 'samr', 'sawb']
/**
 * Boxes worth stepping into on the way down to the sample formats. Others are passed over by their
 * size, so the bulk of a film is not searched.
 */
const CONTAINERS = ['moov', 'trak', 'mdia', 'minf', 'stbl']
const HEADER = 8
const LONG_HEADER = 16

interface Track {
  isSound: boolean
  formats: string[]
}

/** The first one's code; nothing for other kinds of files. */
export function unplayableAudioCodec(bytes: Uint8Array): string | undefined {
  const tracks: Track[] = []
  // The array may be a window into a larger buffer, hence the offset and length.
  collectTracks(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength), 0, bytes.length, tracks)
  const formats = tracks.flatMap(track => (track.isSound ? track.formats : []))
  return formats.find(format => UNPLAYABLE.includes(format))
}

function collectTracks(view: DataView, from: number, to: number, tracks: Track[]): void {
  for (let at = from; at + HEADER <= to;) {
    const type = codeAt(view, at + 4)
    const shortSize = view.getUint32(at)
    const isLong = shortSize === 1 && at + LONG_HEADER <= to
    // A size of 1 means that the real one follows in eight bytes; 0 means that the box runs to the
    // end of its surroundings.
    const size = isLong ? Number(view.getBigUint64(at + HEADER)) : shortSize || to - at
    const content = at + (isLong ? LONG_HEADER : HEADER)
    const end = at + size
    // A size smaller than its own header could keep the loop in place. Tracks found before a
    // broken box still count.
    if (size < content - at || end > to) return
    if (type === 'trak') tracks.push({ isSound: false, formats: [] })
    // Boxes inside a trak belong to the track pushed last, because the recursion shares one list.
    const track = tracks.at(-1)
    if (CONTAINERS.includes(type)) collectTracks(view, content, end, tracks)
    else if (type === 'hdlr' && track && content + 12 <= end) track.isSound = codeAt(view, content + 8) === 'soun'
    else if (type === 'stsd' && track) track.formats.push(...sampleFormats(view, content + 8, end))
    at = end
  }
}

function sampleFormats(view: DataView, from: number, to: number): string[] {
  const formats: string[] = []
  for (let at = from; at + HEADER <= to;) {
    formats.push(codeAt(view, at + 4).toLowerCase())
    const size = view.getUint32(at)
    // A size of 0 would repeat this entry for ever.
    if (size < HEADER) break
    at += size
  }
  return formats
}

function codeAt(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map(offset => view.getUint8(at + offset)))
}
