import { PDFArray, PDFDict, PDFName, PDFNull, PDFRef, PDFStream, type PDFContext, type PDFObject } from '@pdfme/pdf-lib'

const KIDS = PDFName.of('Kids')

/** Copies objects to another file, with everything that they lead to. Chains of links through a thousand pages need no deep stack. */
export class ObjectCopier {
  readonly #refs = new Map<PDFRef, PDFRef>()
  readonly #waiting: PDFRef[] = []

  constructor(
    private readonly from: PDFContext,
    private readonly to: PDFContext,
    /** Whatever leads there leads nowhere in the other file. */
    private readonly leftOut: ReadonlySet<PDFObject>,
  ) {}

  /** The object's number in the other file. */
  refOf(ref: PDFRef): PDFRef {
    const known = this.#refs.get(ref)
    if (known) return known
    const copy = this.to.nextRef()
    this.#refs.set(ref, copy)
    this.#waiting.push(ref)
    return copy
  }

  copy(object: PDFObject): PDFObject {
    if (object instanceof PDFRef) return this.leftOut.has(object) ? PDFNull : this.refOf(object)
    if (object instanceof PDFStream) {
      const copy = object.clone(this.to)
      this.#copyEntries(object.dict, copy.dict)
      return copy
    }
    if (object instanceof PDFDict) {
      const copy = object.clone(this.to)
      this.#copyEntries(object, copy)
      return copy
    }
    if (object instanceof PDFArray) return this.#copyItems(object.asArray())
    return object
  }

  /** Everything that was asked for stands in the other file then. */
  finish(): void {
    for (let ref = this.#waiting.pop(); ref; ref = this.#waiting.pop()) {
      const object = this.from.lookup(ref)
      if (object) this.to.assign(this.refOf(ref), this.copy(object))
    }
  }

  #copyEntries(from: PDFDict, to: PDFDict): void {
    for (const [name, value] of from.entries()) {
      const kids = name === KIDS ? this.from.lookup(value) : undefined
      to.set(name, kids instanceof PDFArray ? this.#copyItems(kids.asArray().filter(kid => !this.leftOut.has(kid))) : this.copy(value))
    }
  }

  #copyItems(items: readonly PDFObject[]): PDFArray {
    const copy = PDFArray.withContext(this.to)
    for (const item of items) copy.push(this.copy(item))
    return copy
  }
}
