// The order that the schemas want for the children of a part's root.

const words = (text: string): string[] => text.trim().split(/\s+/)

export const WORKSHEET_ORDER = words(`
  sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios autoFilter
  sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations hyperlinks printOptions
  pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches ignoredErrors smartTags drawing
  legacyDrawing legacyDrawingHF drawingHF picture oleObjects controls webPublishItems tableParts extLst
`)

/** Two younger elements have their place in it too. */
export const WORKBOOK_ORDER = words(`
  fileVersion fileSharing workbookPr x15ac:absPath xr:revisionPtr workbookProtection bookViews sheets functionGroups externalReferences definedNames calcPr
  oleSize customWorkbookViews pivotCaches smartTagPr smartTagTypes webPublishing fileRecoveryPr webPublishObjects extLst
`)

export const STYLESHEET_ORDER = words(`
  numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst
`)
