// What a JPEG file says before its pixels.

const START = 0xffd8
/** Start of scan, end of image. */
const ENDS = [0xda, 0xd9]

/** `at` is where the content of the segment begins. */
export function* jpegSegments(view: DataView): Generator<{ marker: number; at: number }> {
  if (view.getUint16(0) !== START) return
  for (let at = 2; view.getUint8(at) === 0xff;) {
    const marker = view.getUint8(at + 1)
    if (ENDS.includes(marker)) return
    // A byte of 255 may be repeated before a marker.
    if (marker === 0xff) at += 1
    else {
      yield { marker, at: at + 4 }
      at += 2 + view.getUint16(at + 2)
    }
  }
}
