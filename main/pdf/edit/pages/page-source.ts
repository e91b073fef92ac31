// A document from which pages are taken, with what belongs to them: their links, the fields of their forms and their bookmarks. Nothing
// of other pages goes along: whoever gets one page of a file shall not find the rest in it.

import { PDFArray, PDFBool, PDFDict, PDFName, PDFPage, PDFRef, type PDFDocument, type PDFObject, type PDFPageLeaf } from '@pdfme/pdf-lib'
import { pdfText, readText } from '../annotations'
import { dictIn } from '../form-values'
import { placesOf, readBookmarks, type Bookmark } from './bookmarks'
import { allFields, annotationsOf, fieldsOn, formOf } from './form-tree'
import { renameInScripts } from './form-scripts'
import { copyLayers, numberLayers } from './layers'
import { ObjectCopier } from './object-copier'
import { pageLabels, type PageLabel } from './page-labels'

export interface CopiedPages {
  /** Not yet among the pages of their new document. */
  pages: PDFPage[]
  bookmarks: Bookmark[]
  labels?: PageLabel[]
}

const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map(name => PDFName.of(name))
const FIELDS = PDFName.of('Fields')
const NAME = PDFName.of('T')
const ORDER = PDFName.of('CO')

/** A page that leaves its branch of the tree takes along what it had from there. */
export function keepInherited(node: PDFPageLeaf): void {
  for (const name of INHERITED) {
    const value = node.getInheritableAttribute(name)
    if (value) node.set(name, value)
  }
}

export class PageSource {
  readonly #placeOf: (entry: PDFDict) => PDFArray | undefined
  readonly #labels: readonly PageLabel[] | undefined
  #bookmarks: Bookmark[] | undefined

  constructor(private readonly doc: PDFDocument) {
    this.#placeOf = placesOf(doc)
    this.#labels = pageLabels(doc)
    numberLayers(doc)
  }

  copyTo(doc: PDFDocument, indices: readonly number[]): CopiedPages {
    const all = this.doc.getPages()
    const wanted = new Set(indices.map(index => all[index]!))
    const fields = fieldsOn(wanted)
    const leftOut = new Set<PDFObject>(allFields(this.doc).filter(field => !fields.has(field)))
    for (const page of all) if (!wanted.has(page)) leftOut.add(page.ref)
    for (const page of wanted) {
      this.#detach(page)
      leftOut.add(page.node.get(PDFName.of('Parent'))!)
    }
    const copier = new ObjectCopier(this.doc.context, doc.context, leftOut)
    const refs = indices.map((index, at) =>
      indices.indexOf(index) === at ? copier.refOf(all[index]!.ref) : doc.context.register(copier.copy(all[index]!.node)),
    )
    this.#copyForm(doc, copier, fields)
    copier.finish()
    copyLayers(this.doc, doc)
    const labels = this.#labels
    this.#bookmarks ??= readBookmarks(this.doc)
    return {
      pages: refs.map(ref => PDFPage.of(doc.context.lookup(ref) as PDFPageLeaf, ref, doc)),
      bookmarks: bookmarksOn(new Set([...wanted].map(({ ref }) => ref)), copier, this.#bookmarks),
      ...(labels && { labels: indices.map(index => labels[index]!) }),
    }
  }

  /** From what only its own document has. */
  #detach(page: PDFPage): void {
    const { node } = page
    keepInherited(node)
    node.delete(PDFName.of('StructParents'))
    for (const annotation of annotationsOf(page)) {
      const link = this.doc.context.lookup(annotation)
      if (!(link instanceof PDFDict)) continue
      link.delete(PDFName.of('StructParent'))
      const place = this.#placeOf(link)
      if (!place) continue
      if (link.has(PDFName.of('Dest'))) link.set(PDFName.of('Dest'), place)
      else link.lookup(PDFName.of('A'), PDFDict).set(PDFName.of('D'), place)
    }
  }

  #copyForm(doc: PDFDocument, copier: ObjectCopier, fields: ReadonlySet<PDFRef>): void {
    const from = formOf(this.doc)
    const listed = from?.lookup(FIELDS)
    const roots = listed instanceof PDFArray ? listed.asArray().filter(field => field instanceof PDFRef && fields.has(field)) : []
    if (!from || roots.length === 0) return
    const form = doc.catalog.getOrCreateAcroForm().dict
    const others = form.lookup(FIELDS, PDFArray)
    const names = new Set(others.asArray().map(field => nameOf(doc.context.lookup(field))))
    const added = roots.map(root => copier.copy(root))
    copier.finish()
    const renamed = new Map<string, string>()
    for (const field of added) {
      others.push(field)
      giveOwnName(doc.context.lookup(field), names, renamed)
    }
    const seen = new Set<PDFObject>()
    if (renamed.size > 0) for (const field of added) renameInScripts(doc.context.lookup(field), renamed, seen)
    this.#copyOrder(from, form, copier, fields)
    // With these, readers draw what is written in the fields.
    const [fonts, known] = [dictIn(dictIn(from, 'DR'), 'Font'), dictIn(dictIn(form, 'DR'), 'Font')]
    for (const [name, font] of fonts.entries()) if (!known.has(name)) known.set(name, copier.copy(font))
    const look = from.get(PDFName.of('DA'))
    if (look && !form.has(PDFName.of('DA'))) form.set(PDFName.of('DA'), copier.copy(look))
    const isDrawnAnew = PDFName.of('NeedAppearances')
    if (from.lookup(isDrawnAnew) === PDFBool.True) form.set(isDrawnAnew, PDFBool.True)
  }

  /** In which sums are worked out. Readers leave those alone that are not listed. */
  #copyOrder(from: PDFDict, form: PDFDict, copier: ObjectCopier, fields: ReadonlySet<PDFRef>): void {
    const listed = from.lookup(ORDER)
    const copied = listed instanceof PDFArray ? listed.asArray().filter(field => field instanceof PDFRef && fields.has(field)) : []
    if (copied.length === 0) return
    const order = form.lookup(ORDER)
    const whole = order instanceof PDFArray ? order : PDFArray.withContext(form.context)
    for (const field of copied) whole.push(copier.copy(field))
    form.set(ORDER, whole)
  }
}

/** Fields of one name have one value, and two copies of a form shall keep theirs. */
function giveOwnName(field: PDFObject | undefined, names: Set<string>, renamed: Map<string, string>): void {
  const name = nameOf(field)
  let own = name
  for (let count = 2; names.has(own); count++) own = `${name}-${count}`
  names.add(own)
  if (own === name || !(field instanceof PDFDict)) return
  field.set(NAME, pdfText(own))
  renamed.set(name, own)
}

function nameOf(field: PDFObject | undefined): string {
  return field instanceof PDFDict ? readText(field.lookup(NAME)) : ''
}

/** One that leads to another page stays for those below it. */
function bookmarksOn(pages: ReadonlySet<PDFRef>, copier: ObjectCopier, bookmarks: readonly Bookmark[]): Bookmark[] {
  return bookmarks.flatMap(({ page, children, ...bookmark }) => {
    const below = bookmarksOn(pages, copier, children)
    if (page && pages.has(page)) return { ...bookmark, page: copier.refOf(page), children: below }
    const [first] = below
    return first ? { ...bookmark, page: first.page, view: first.view, children: below } : []
  })
}
