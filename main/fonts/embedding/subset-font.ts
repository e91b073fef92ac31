// Cuts a font down to the characters of a text, so that a PDF file grows by some kilobytes and not by the whole font.

/** Fails for what is no font. */
export type SubsetFont = (font: Uint8Array, text: string) => Uint8Array

/**
 * Runs the HarfBuzz subsetter as WebAssembly. The module is started once, and the function it
 * yields then serves font after font in one shared linear memory. Each call copies the font in,
 * names the characters to keep, cuts, copies the result out and releases what it took. Handles and
 * addresses are plain numbers, and 0 stands for failure.
 */
const WRITABLE = 2
const LAYOUT_FEATURES = 6

type SubsetterExports = Record<
  | '_initialize'
  | 'malloc'
  | 'free'
  | 'hb_subset_input_create_or_fail'
  | 'hb_subset_input_destroy'
  | 'hb_subset_input_set'
  | 'hb_subset_input_unicode_set'
  | 'hb_subset_or_fail'
  | 'hb_set_clear'
  | 'hb_set_invert'
  | 'hb_set_add'
  | 'hb_blob_create'
  | 'hb_blob_destroy'
  | 'hb_blob_get_data'
  | 'hb_blob_get_length'
  | 'hb_face_create'
  | 'hb_face_destroy'
  | 'hb_face_reference_blob',
  (...args: number[]) => number
>

/** `wasm` holds the file "harfbuzz-subset.wasm". */
export async function startFontSubsetter(wasm: Uint8Array): Promise<SubsetFont> {
  const { instance } = await WebAssembly.instantiate(wasm as Uint8Array<ArrayBuffer>, {})
  const hb = instance.exports as unknown as SubsetterExports
  const memory = instance.exports.memory as WebAssembly.Memory
  hb._initialize()
  return (font, text) => {
    const input = hb.hb_subset_input_create_or_fail()
    if (input === 0) throw new Error('hb_subset_input_create_or_fail failed')
    const data = hb.malloc(font.length)
    let [face, subset, result] = [0, 0, 0]
    try {
      if (data === 0) throw new Error('the font is too large to be cut down')
      // The view is made only after `malloc`, since memory that grows detaches its earlier buffer.
      new Uint8Array(memory.buffer).set(font, data)
      const blob = hb.hb_blob_create(data, font.length, WRITABLE, 0, 0)
      face = hb.hb_face_create(blob, 0)
      // The face keeps its own reference to the blob, which still points at `data`; so `free` must
      // come after the face is destroyed.
      hb.hb_blob_destroy(blob)
      const features = hb.hb_subset_input_set(input, LAYOUT_FEATURES)
      // An emptied set, inverted, holds every tag, so no layout feature is dropped for its tag.
      hb.hb_set_clear(features)
      hb.hb_set_invert(features)
      const characters = hb.hb_subset_input_unicode_set(input)
      // Goes by code points, so a surrogate pair adds one character.
      for (const character of text) hb.hb_set_add(characters, character.codePointAt(0)!)
      subset = hb.hb_subset_or_fail(face, input)
      if (subset === 0) throw new Error('hb_subset_or_fail failed (corrupt font?)')
      result = hb.hb_face_reference_blob(subset)
      const length = hb.hb_blob_get_length(result)
      if (length === 0) throw new Error('hb-subset produced an empty font')
      const from = hb.hb_blob_get_data(result, 0)
      // `slice` copies, so the answer outlives the cleanup below.
      return new Uint8Array(memory.buffer).slice(from, from + length)
    } finally {
      if (result !== 0) hb.hb_blob_destroy(result)
      if (subset !== 0) hb.hb_face_destroy(subset)
      if (face !== 0) hb.hb_face_destroy(face)
      hb.hb_subset_input_destroy(input)
      hb.free(data)
    }
  }
}
