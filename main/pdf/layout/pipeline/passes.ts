// The passes of one page, in their order. The order is the contract: each pass takes what it can explain, and later ones never see it.

import {
  coloursBehindText,
  findBackdrops,
  findEmptyFrames,
  findGrids,
  keepOverlappingFrames,
  picturesBehindText,
  readShapes,
} from './backgrounds'
import { findCards } from './cards'
import {
  cleanCharacters,
  decorateText,
  dropLineNumbers,
  readDrawnMarks,
  splitIntoLines,
  takeCode,
  takeFootnotes,
  takeShapeTexts,
  takeTurnedText,
} from './characters'
import { placeColumnPictures } from './column-pictures'
import { drawBorders, judgePage, keepSections, measureSpacing, readInnerTexts } from './finish'
import { keepCellPictures, placePictures } from './images'
import { drawFrames } from './frames'
import { takeOverlaidText } from './overlaid-text'
import type { PageWork } from './page-work'
import { arrangeColumns, markColumnRules, placeTextsApart } from './arrangement'
import {
  joinPanels,
  takeAlignedTables,
  takeContentsRows,
  takeForms,
  takeParallelTexts,
  takeRuledTables,
  takeSignatures,
  takeTaggedTables,
  takeZones,
} from './tables'

export const PASSES: readonly ((work: PageWork) => void)[] = [
  cleanCharacters,
  dropLineNumbers,
  readShapes,
  keepOverlappingFrames,
  readDrawnMarks,
  coloursBehindText,
  picturesBehindText,
  // Notes go before any table is looked for: their separator is a rule like others.
  takeFootnotes,
  takeOverlaidText,
  findGrids,
  findBackdrops,
  findEmptyFrames,
  decorateText,
  takeRuledTables,
  takeTurnedText,
  takeShapeTexts,
  splitIntoLines,
  takeCode,
  takeForms,
  takeContentsRows,
  takeSignatures,
  takeZones,
  takeTaggedTables,
  // The most generous of all, so it gets what nobody else wanted.
  takeAlignedTables,
  takeParallelTexts,
  placePictures,
  joinPanels,
  keepCellPictures,
  placeColumnPictures,
  arrangeColumns,
  markColumnRules,
  drawFrames,
  drawBorders,
  measureSpacing,
  placeTextsApart,
  keepSections,
  readInnerTexts,
  findCards,
  judgePage,
]
