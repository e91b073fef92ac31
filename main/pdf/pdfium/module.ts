// PDFium, compiled to WebAssembly. Its functions go by their C names and take and give numbers: handles, pointers, counts, flags.

import { init, type Methods } from '@embedpdf/pdfium'

/** Texts and structures are passed by their address in PDFium's memory. */
type NumbersFor<Parameters extends readonly unknown[]> = { [Index in keyof Parameters]: number }

type PdfiumFunctions = { readonly [Name in keyof Methods]: (...args: NumbersFor<Parameters<Methods[Name]>>) => number }

/** PDFium's memory. When it grows these views are replaced, so read them from here after every call. */
export interface PdfiumMemory {
  readonly HEAPU8: Uint8Array
  readonly HEAP32: Int32Array
  readonly HEAPU32: Uint32Array
  readonly HEAPF32: Float32Array
  readonly HEAPF64: Float64Array
  UTF8ToString(pointer: number): string
  /** For PDFium to call. `types` names what it answers and takes: "i" is a number, "v" nothing. */
  addFunction(call: (...args: number[]) => number, types: string): number
}

export interface Pdfium extends PdfiumFunctions {
  readonly memory: PdfiumMemory
  malloc(size: number): number
  free(pointer: number): void
}

/** `wasm` is the package's file "pdfium.wasm", or what was compiled of it. An instance's memory never shrinks. */
export async function startPdfium(wasm: Uint8Array | WebAssembly.Module): Promise<Pdfium> {
  const program = wasm instanceof Uint8Array ? { wasmBinary: wasm } : { instantiateWasm: instantiating(wasm) }
  const options = { ...program, thisProgram: 'dovetrail-pdf' }
  const { pdfium } = await init(options as unknown as Parameters<typeof init>[0])
  // The package's own wrappers look at the types of all arguments, which makes them ten times as slow as the functions themselves.
  const module = { ...pdfium.wasmExports, memory: pdfium } as unknown as Pdfium
  module.PDFiumExt_Init()
  return module
}

/** As the package wants it: it hears of the instance later, and is given nothing at once. */
function instantiating(module: WebAssembly.Module) {
  return (imports: WebAssembly.Imports, started: (instance: WebAssembly.Instance) => void): object => {
    void WebAssembly.instantiate(module, imports).then(started)
    return {}
  }
}
