// An opened workbook: its record, and the reading of cells and pictures while it stays open.

import { basename } from 'node:path'
import {
  OWN_ERRORS,
  type SidecarOpenResult,
  type SidecarRequests,
  type VisualObject,
  type WorkbookFormulaCellsResult,
  type WorkbookMediaResult,
  type PackedCells,
  type WorkbookRangeResult,
  type WorkbookSheetResult,
  type WorkbookWarning,
  type WorksheetMetadata,
} from '../../../main/xlsx/contract'
import { toBase64 } from '../../../main/office-graphics/base64'
import { SheetGrid, mediaTypeOf, readDrawing, readEmbeddedObjects } from '../drawings'
import {
  WorkbookError,
  WorkbookPackage,
  allText,
  child,
  children,
  damaged,
  descendants,
  flagAttribute,
  indexOf,
  type Element,
  type Relationship,
} from '../package'
import {
  hasHiddenRules,
  FittedRows,
  hasPassword,
  readFeatures,
  readFormulaCells,
  readPackedCells,
  readRange,
  readSharedTexts,
  readWholeSheet,
  readWorksheet,
  refersBeyond,
  type CellContext,
  type SheetFeatures,
  type Worksheet,
} from '../sheet'
import { readStylesheet, readTheme, themeColorList, type Stylesheet, type Theme } from '../styles'
import { readCellImageSources, readCellImages, type CellImageSources } from './cell-images'
import { readDefinedName, readNamesOfSheet } from './defined-names'
import { readComments, readSheetMetadata } from './sheet-metadata'
import { readPivotTables, readTables } from './tables'

export interface SheetPlace {
  id: string
  name: string
  hidden: boolean
  path: string
  /** In the file's list, which also has modules of old macros. Names and windows count by it. */
  position: number
}

/** Texts of worksheets that stay loaded, in characters. The one in use stays whatever its size. */
const KEPT_TEXT = 200_000_000
/**
 * Tried before the relationships of the package, which are asked only when there is no such part.
 */
const WORKBOOK_PATH = 'xl/workbook.xml'

/** Yesterday's results of these are wrong today, and those of what-if tables are not saved. */
const CHANGING = ['t="dataTable"', 'TODAY(', 'NOW(', 'RAND(', 'RANDBETWEEN(', 'RANDARRAY(']

/**
 * Tried when no relationship names the shared texts.
 */
const USUAL_TEXTS = 'xl/sharedStrings.xml'

/**
 * `open` reads the parts that concern the whole workbook, and the constructor derives the list of
 * sheets from them. Worksheets are loaded when first asked for. `describe` goes through all of
 * them and also fills the paths by which `readMedia` finds pictures, so it has to run before any
 * picture is read.
 */
export class OpenWorkbook {
  readonly pack: WorkbookPackage
  readonly sheets: readonly SheetPlace[]
  readonly part: Element
  readonly date1904: boolean
  /** Before anybody believes its results. */
  readonly asksForCalculation: boolean
  readonly stylesheet: Stylesheet
  readonly #theme: Theme
  readonly #relationships: readonly Relationship[]
  /**
   * Numbers of cell metadata as texts, counted from 1.
   */
  readonly #dynamicMetadata: ReadonlySet<string>
  /**
   * By path, from the one used longest ago to the latest. `worksheet` keeps this order and lets go
   * from the front.
   */
  readonly #worksheets = new Map<string, Worksheet>()
  /**
   * By sheet id. These stay even when the text of their worksheet is let go of.
   */
  readonly #features = new Map<string, SheetFeatures>()
  /**
   * By the id of a visual or of a picture in a cell. Empty until `describe` has run.
   */
  readonly #mediaPaths = new Map<string, string>()
  #context: CellContext | undefined

  /**
   * Private because a constructor can't wait for parts to be read; `open` does that and passes the
   * results in.
   */
  private constructor(
    pack: WorkbookPackage,
    part: Element,
    relationships: readonly Relationship[],
    theme: Theme,
    stylesheet: Stylesheet,
    metadata?: Element,
  ) {
    this.pack = pack
    this.part = part
    this.#relationships = relationships
    this.#theme = theme
    this.stylesheet = stylesheet
    this.date1904 = flagAttribute(child(part, 'workbookPr'), 'date1904')
    const calculation = child(part, 'calcPr')
    const wantsCalculation = flagAttribute(calculation, 'fullCalcOnLoad') || flagAttribute(calculation, 'forceFullCalc')
    // Only this program says both: the results are right, although others had better calculate.
    this.asksForCalculation = wantsCalculation && calculation?.attributes['calcCompleted'] !== '1'
    this.sheets = readSheetPlaces(part, relationships)
    this.#dynamicMetadata = readDynamicMetadata(metadata)
    // Modules of macros are not among the places, so a workbook that lists nothing else counts as
    // having no sheets.
    if (this.sheets.length === 0) throw new WorkbookError('damaged', 'The workbook has no sheets.')
  }

  static async open({ path, locale, shortDateFormat }: SidecarRequests['open']): Promise<OpenWorkbook> {
    const pack = await WorkbookPackage.open(path)
    const part = await pack.element(await workbookPath(pack))
    if (part?.name !== 'workbook') throw new WorkbookError('not-a-workbook', 'The file is not a workbook.')
    const relationships = await pack.relationships(await workbookPath(pack))
    const partOf = (kind: string): string | undefined => relationships.find(relationship => relationship.kind === kind)?.target
    // The theme comes before the stylesheet, whose colours and fonts are resolved with it.
    const theme = readTheme(await pack.optionalElement(partOf('theme')))
    const styles = partOf('styles')
    const stylesheet = readStylesheet(styles === undefined ? undefined : await pack.element(styles), theme, { locale, shortDateFormat })
    return new OpenWorkbook(pack, part, relationships, theme, stylesheet, await pack.optionalElement(partOf('sheetMetadata')))
  }

  /**
   * Loads each sheet once to describe it and to look for what the user should be told. The `||=`
   * flags gather over all sheets: one sheet is enough for a warning or a calculation.
   */
  async describe(sessionId: string, { path, shortDateFormat }: SidecarRequests['open']): Promise<SidecarOpenResult> {
    // Begun here and awaited only where the warnings are put together, so it goes on while the
    // sheets are read.
    const mending = this.pack.mendPictures()
    const names = children(child(this.part, 'definedNames'), 'definedName')
    const imageSources = await readCellImageSources(this.pack, this.#relationships)
    const sheets: WorksheetMetadata[] = []
    const visuals: VisualObject[] = []
    let hidesRules = false
    // Names can hold formulas that change by themselves, too, not just cells.
    let lacksResults = names.some(name => changesByItself(allText(name)))
    // The texts are needed before the loop, because each sheet is checked for references past
    // their count.
    const { texts } = await this.cellContext()
    let lacksTexts = texts.isDamaged
    for (const place of this.sheets) {
      const described = await this.#describeSheet(place, imageSources)
      // Names refer to sheets by their position in the file's list, which differs from the index
      // in `sheets` as soon as a module was left out.
      sheets.push({ ...described.sheet, ...readNamesOfSheet(names, place.position) })
      visuals.push(...described.visuals)
      // `#describeSheet` has just used this worksheet, so it comes from the kept ones and is not
      // read again.
      const { frame, xml } = await this.worksheet(place)
      hidesRules ||= hasHiddenRules(frame)
      // Some programs store formulas alone. An empty result would be there.
      lacksResults ||= xml.includes('</f></c>') || OWN_ERRORS.some(error => xml.includes(`>${error}</v>`)) || changesByItself(xml)
      lacksTexts ||= refersBeyond(xml, texts.count)
    }
    // A visual's own picture goes before that of its fill. Pictures in cells were filed by
    // `#describeSheet` already.
    for (const { id, mediaPath, fillMediaPath } of visuals) {
      const media = mediaPath ?? fillMediaPath
      if (media !== undefined) this.#mediaPaths.set(id, media)
    }
    const protection = child(this.part, 'workbookProtection')
    const { styles, dxfStyles, normalFontName } = this.stylesheet
    const otherWorkbooks = await this.#otherWorkbooks()
    // The package is asked what it lacks or mended only now, after the sheets, their drawings and
    // the links have been read.
    const warnings: WorkbookWarning[] = [
      ...(lacksTexts ? ['texts-lost' as const] : []),
      ...((await mending) ? ['pictures-damaged' as const] : []),
      ...(hidesRules ? ['rules-not-shown' as const] : []),
      ...(this.pack.lacksContent ? ['content-lost' as const] : []),
      ...(this.pack.isMended ? ['mended' as const] : []),
    ]
    const active = indexOf(child(this.part, 'bookViews', 'workbookView')?.attributes['activeTab']) ?? 0
    const positions = this.sheets.map(({ position }) => position)
    // Turns a position in the file into an index among the sheets given out. With a sheet, a
    // module and a sheet the positions are 0 and 2: an active tab of 2 becomes 1, while 1 names
    // the module, is not found, and the last sheet is taken.
    const activeTab = positions.indexOf(active)
    return {
      sessionId,
      name: basename(path),
      entryCount: this.pack.entryCount,
      sheets,
      activeTab: activeTab < 0 ? sheets.length - 1 : activeTab,
      styles,
      dxfStyles,
      visuals,
      definedNames: names.flatMap(name => readDefinedName(name, positions) ?? []),
      ...(this.#theme.hasOwnColors && { themeColors: themeColorList(this.#theme) }),
      ...(this.#theme.fonts && { themeFonts: this.#theme.fonts }),
      ...(normalFontName && { normalFontName }),
      ...(protection && {
        workbookProtection: { lockStructure: flagAttribute(protection, 'lockStructure'), hasPassword: hasPassword(protection) },
      }),
      ...(otherWorkbooks.length > 0 && { otherWorkbooks }),
      ...(this.date1904 && { date1904: true }),
      ...((this.asksForCalculation || lacksResults) && { asksForCalculation: true }),
      ...(shortDateFormat && { shortDateFormat }),
      ...(warnings.length > 0 && { warnings }),
    }
  }

  /**
   * An unknown sheet id fails in `#place` before anything is loaded. The other readers below do
   * the same.
   */
  async readRange({ sheetId, range }: SidecarRequests['read_range']): Promise<WorkbookRangeResult> {
    const sheet = await this.worksheet(this.#place(sheetId))
    return readRange(sheet, await this.#featuresOf(sheetId), range, await this.cellContext())
  }

  async readCells({ sheetId, range }: SidecarRequests['read_cells']): Promise<PackedCells> {
    return readPackedCells(await this.worksheet(this.#place(sheetId)), range, await this.cellContext())
  }

  async readSheet({ sheetId }: SidecarRequests['read_sheet']): Promise<WorkbookSheetResult> {
    const place = this.#place(sheetId)
    // Only reading a whole sheet needs the fitted heights of rows, so `readRange` does without
    // this work.
    const fitted = await this.#fittedRows(place)
    return readWholeSheet(await this.worksheet(place), await this.#featuresOf(sheetId), this.stylesheet.styles, fitted)
  }

  async readFormulaCells({ sheetId }: SidecarRequests['read_formula_cells']): Promise<WorkbookFormulaCellsResult> {
    return readFormulaCells(await this.worksheet(this.#place(sheetId)), await this.cellContext())
  }

  /**
   * An unknown id, a part that can't be found and an empty part all end in the same error, so the
   * caller gets either a picture with content or a failure.
   */
  async readMedia({ visualId }: SidecarRequests['read_media']): Promise<WorkbookMediaResult> {
    const path = this.#mediaPaths.get(visualId)
    const bytes = path === undefined ? undefined : await this.pack.bytes(path)
    if (!bytes?.length) throw new WorkbookError('damaged', 'The workbook does not hold this picture.')
    return { mediaType: mediaTypeOf(path!, bytes), base64: toBase64(bytes) }
  }

  /** Sheets that were read long ago are let go of when they take much memory together. */
  async worksheet({ path }: SheetPlace): Promise<Worksheet> {
    const known = this.#worksheets.get(path)
    const sheet = known ?? (await this.#load(path))
    // A Map keeps the order of insertion, and setting a known key leaves it where it was. Deleting
    // it first moves the sheet to the end, as the latest one used.
    this.#worksheets.delete(path)
    this.#worksheets.set(path, sheet)
    // With sheets of 90, 80 and now 70 million characters the sum is 240 million. The oldest goes,
    // 150 million remain, and the loop ends.
    let kept = [...this.#worksheets.values()].reduce((sum, { xml }) => sum + xml.length, 0)
    for (const [oldest, { xml }] of this.#worksheets) {
      // The sheet in use is last in the map, so reaching it means that all others are gone. It
      // stays even when it is over the limit alone.
      if (kept <= KEPT_TEXT || oldest === path) break
      this.#worksheets.delete(oldest)
      kept -= xml.length
    }
    return sheet
  }

  /** Their part, as it is. */
  async sharedTexts(): Promise<string> {
    // Where the relationship was lost, the cells had better not lose their texts, too.
    const path = this.#relationships.find(({ kind }) => kind === 'sharedStrings')?.target ?? USUAL_TEXTS
    return (path === undefined ? undefined : await this.pack.text(path)) ?? ''
  }

  /**
   * Built at the first call and kept, so the shared texts are parsed for the first reader and then
   * used by all sheets.
   */
  async cellContext(): Promise<CellContext> {
    if (this.#context) return this.#context
    const { palette, styles } = this.stylesheet
    const texts = readSharedTexts(await this.sharedTexts(), palette)
    return (this.#context = { texts, palette, styleCount: styles.length, date1904: this.date1904, dynamicMetadata: this.#dynamicMetadata })
  }

  /**
   * Kept by sheet id after the first reading, since ranges of the same sheet are asked for again
   * and again.
   */
  async #featuresOf(sheetId: string): Promise<SheetFeatures> {
    const known = this.#features.get(sheetId)
    if (known) return known
    const place = this.#place(sheetId)
    const { frame } = await this.worksheet(place)
    // Relationships are looked up by the path of the sheet's own part, as their ids hold only
    // within that part.
    const features = readFeatures(frame, await this.pack.relationships(place.path), this.stylesheet.palette, this.date1904)
    this.#features.set(sheetId, features)
    return features
  }

  /**
   * Built anew at each call. The merges come from the features, which are read first if nobody
   * asked for them yet.
   */
  async #fittedRows(place: SheetPlace): Promise<FittedRows> {
    const { merges } = await this.#featuresOf(place.id)
    return new FittedRows(await this.worksheet(place), merges, this.stylesheet.styles, await this.cellContext())
  }

  /**
   * The end of the root's name is tested, so `worksheet` and `chartsheet` both pass. A part that
   * is missing and one of another kind give different messages.
   */
  async #load(path: string): Promise<Worksheet> {
    const sheet = await this.pack.parsed(path, readWorksheet)
    // Relationships of a damaged workbook may lead to other parts, which would look like empty sheets.
    if (!sheet?.frame?.name.endsWith('sheet')) throw damaged(`${path} is ${sheet ? 'no sheet' : 'missing'}`)
    return sheet
  }

  #place(sheetId: string): SheetPlace {
    const place = this.sheets.find(({ id }) => id === sheetId)
    if (!place) throw new WorkbookError('damaged', `The workbook has no sheet "${sheetId}".`)
    return place
  }

  /** The parts that tell of other workbooks, in the order by which formulas number them. */
  get linkParts(): (string | undefined)[] {
    const references = children(child(this.part, 'externalReferences'), 'externalReference')
    // A reference whose relationship isn't found stays as undefined. Dropping it would move the
    // later ones up, and a formula's [2] would lead to the wrong workbook.
    return references.map(({ attributes }) => this.#relationships.find(({ id }) => id === attributes[':id'])?.target)
  }

  /**
   * One entry for each link part, in their order, even where no external target is found, so the
   * numbers in formulas still fit.
   */
  #otherWorkbooks(): Promise<string[]> {
    return Promise.all(
      this.linkParts.map(async path => {
        const links = path === undefined ? [] : await this.pack.relationships(path)
        return links.find(({ external }) => external)?.target ?? ''
      }),
    )
  }

  /**
   * The layout is read first, because the grid that places the drawings is built on it. The
   * drawings and embedded objects share one context, and so the same grid.
   */
  async #describeSheet(place: SheetPlace, imageSources: CellImageSources): Promise<{ sheet: WorksheetMetadata; visuals: VisualObject[] }> {
    const { id, name, hidden, path } = place
    const sheet = await this.worksheet(place)
    const relationships = await this.pack.relationships(path)
    const layout = readSheetMetadata(sheet, this.stylesheet.palette, this.stylesheet.styles.length)
    const { images, paths } = readCellImages(sheet, id, imageSources)
    for (const [imageId, imagePath] of paths) this.#mediaPaths.set(imageId, imagePath)
    const drawing = relationships.find(one => one.id === child(sheet.frame, 'drawing')?.attributes[':id'])
    // Fitted rows are worked out only for sheets with a drawing; the others are spared that
    // effort.
    const grid = new SheetGrid(sheet, layout, drawing && (await this.#fittedRows(place)))
    const context = { pack: this.pack, sheetId: id, theme: this.#theme, grid }
    return {
      sheet: {
        id,
        name,
        hidden,
        sourceXmlBytes: this.pack.sizeOf(path),
        ...layout,
        tables: await readTables(this.pack, relationships, this.stylesheet, this.date1904),
        comments: await readComments(this.pack, relationships, this.#relationships),
        ...(await readPivotTables(this.pack, relationships, this.stylesheet)),
        cellImages: images,
      },
      visuals: [
        ...(drawing && !drawing.external ? await readDrawing(drawing.target, context) : []),
        ...(await readEmbeddedObjects(sheet.frame, relationships, context)),
      ],
    }
  }
}

/**
 * A plain search in the text, for a single formula as well as for the XML of a whole sheet. The
 * bracket is part of each function's name here, so "RAND(" does not match "RANDBETWEEN(", which
 * has its own entry.
 */
function changesByItself(formulas: string): boolean {
  return CHANGING.some(one => formulas.includes(one))
}

/**
 * The usual place first, then the main part that the package names. If neither is known, the usual
 * path is returned all the same, and `open` finds out that there is no workbook.
 */
async function workbookPath(pack: WorkbookPackage): Promise<string> {
  if (pack.nameOf(WORKBOOK_PATH) !== undefined) return pack.nameOf(WORKBOOK_PATH)!
  const main = (await pack.relationships('')).find(({ kind }) => kind === 'officeDocument')
  return main?.target ?? WORKBOOK_PATH
}

function readSheetPlaces(part: Element, relationships: readonly Relationship[]): SheetPlace[] {
  // The index is taken before modules are left out, so `position` keeps counting them.
  return children(child(part, 'sheets'), 'sheet').flatMap(({ attributes }, index) => {
    const { name, sheetId, state } = attributes
    const relationship = relationships.find(({ id }) => id === attributes[':id'])
    // Modules of old macros are listed, and have no part.
    if (!name || !attributes[':id']) return []
    // A sheet that names a relationship nobody holds is an error, not a module: skipping it would
    // lose the sheet without a word.
    if (!relationship) throw damaged(`nobody knows where the sheet "${name}" is`)
    const hidden = state === 'hidden' || state === 'veryHidden'
    // Without a `sheetId` the place in the list gives the id: the third entry becomes "sheet3".
    return [{ id: sheetId || `sheet${index + 1}`, name, hidden, path: relationship.target, position: index }]
  })
}

/** Cells name metadata by number; those of this type mark formulas whose results spill. */
function readDynamicMetadata(metadata: Element | undefined): Set<string> {
  const types = children(child(metadata, 'metadataTypes'), 'metadataType').map(({ attributes }) => attributes['name'])
  const cells = children(child(metadata, 'cellMetadata'), 'bk')
  // `t` counts the types from 1, hence the minus one. A block without it arrives at -1, finds no
  // type and isn't dynamic.
  const isDynamic = (block: Element): boolean => types[(indexOf(descendants(block, 'rc')[0]?.attributes['t']) ?? 0) - 1] === 'XLDAPR'
  return new Set(cells.flatMap((block, at) => (isDynamic(block) ? [String(at + 1)] : [])))
}
