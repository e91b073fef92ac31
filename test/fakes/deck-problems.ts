// What readers of presentations insist on, beside what every package needs.

import { ZipArchive } from '../../main/files/zip'
import { startTags, rawAttr } from '../../main/office-graphics/markup'
import { chartProblems } from './chart-schema'
import { packageProblems } from './package-problems'
import type { ContentModels } from './schema'

const ELEMENTS = '(sp|grpSp|graphicFrame|cxnSp|pic|contentPart|AlternateContent)*'
const FILL = '(noFill|solidFill|gradFill|blipFill|pattFill|grpFill)?'
const EFFECTS = '(effectLst|effectDag)?'
const SLIDE_END = '(transition|AlternateContent)? timing?'

const MODELS: ContentModels = {
  presentation:
    'sldMasterIdLst? notesMasterIdLst? handoutMasterIdLst? sldIdLst? sldSz? notesSz smartTags? embeddedFontLst? custShowLst? photoAlbum? ' +
    'custDataLst? kinsoku? defaultTextStyle? modifyVerifier? extLst?',
  sld: `cSld clrMapOvr? ${SLIDE_END} extLst?`,
  sldLayout: `cSld clrMapOvr? ${SLIDE_END} hf? extLst?`,
  sldMaster: `cSld clrMap sldLayoutIdLst? ${SLIDE_END} hf? txStyles? extLst?`,
  notes: 'cSld clrMapOvr? extLst?',
  cSld: 'bg? spTree custDataLst? controls? extLst?',
  'cSld/bg': '(bgPr|bgRef)',
  spTree: `nvGrpSpPr grpSpPr ${ELEMENTS} extLst?`,
  grpSp: `nvGrpSpPr grpSpPr ${ELEMENTS} extLst?`,
  sp: 'nvSpPr spPr style? txBody? txXfrm? extLst?',
  pic: 'nvPicPr (blipFill|AlternateContent) spPr style? extLst?',
  cxnSp: 'nvCxnSpPr spPr style? extLst?',
  graphicFrame: 'nvGraphicFramePr xfrm graphic extLst?',
  cNvPr: 'hlinkClick? hlinkHover? extLst?',
  nvPr: 'ph? (audioCd|wavAudioFile|audioFile|videoFile|quickTimeFile)? custDataLst? extLst?',
  blipFill: 'blip? srcRect? (tile|stretch)?',
  spPr: `xfrm? (custGeom|prstGeom)? ${FILL} ln? ${EFFECTS} scene3d? sp3d? extLst?`,
  grpSpPr: `xfrm? ${FILL} ${EFFECTS} scene3d? extLst?`,
  ln: `${FILL} (prstDash|custDash)? (round|bevel|miter)? headEnd? tailEnd? extLst?`,
  txBody: 'bodyPr lstStyle? p+',
  p: 'pPr? (r|br|fld|m|AlternateContent)* endParaRPr?',
  pPr:
    'lnSpc? spcBef? spcAft? (buClrTx|buClr)? (buSzTx|buSzPct|buSzPts)? (buFontTx|buFont)? (buNone|buAutoNum|buChar|buBlip)? tabLst? ' +
    'defRPr? extLst?',
  r: 'rPr? t',
  rPr: `ln? ${FILL} ${EFFECTS} highlight? (uLnTx|uLn)? (uFillTx|uFill)? latin? ea? cs? sym? hlinkClick? hlinkMouseOver? rtl? extLst?`,
  tbl: 'tblPr? tblGrid tr*',
  tr: 'tc* extLst?',
  tc: 'txBody? tcPr? extLst?',
  timing: 'tnLst? bldLst? extLst?',
  tnLst: 'par',
  bldLst: '(bldP|bldDgm|bldOleChart|bldGraphic)+',
  childTnLst: '(par|seq|excl|anim|animClr|animEffect|animMotion|animRot|animScale|cmd|set|audio|video)+',
  cTn: 'stCondLst? endCondLst? endSync? iterate? childTnLst? subTnLst?',
  seq: 'cTn prevCondLst? nextCondLst?',
  cBhvr: 'cTn tgtEl attrNameLst?',
  animScale: 'cBhvr by? from? to?',
  txEl: '(charRg|pRg)',
  tcPr: `lnL? lnR? lnT? lnB? lnTlToBr? lnBlToTr? cell3D? ${FILL} headers? extLst?`,
}

/** One line each. A real file may have some of its own, which no save mends. */
export async function deckProblems(bytes: Uint8Array): Promise<string[]> {
  const archive = ZipArchive.open(bytes)
  const problems = await packageProblems(archive, MODELS)
  const layoutIds: string[] = []
  for (const { path } of archive.entries()) {
    if (/^ppt\/charts\/chart\d+\.xml$/.test(path)) {
      problems.push(...chartProblems((await archive.text(path))!).map(problem => `${path}: ${problem}`))
    }
    if (/^ppt\/(?:slides|slideLayouts|slideMasters)\/[^/]+\.xml$/.test(path)) {
      const xml = (await archive.text(path))!
      problems.push(...repeated(idsOf(xml, 'p:cNvPr')).map(id => `${path}: two shapes have the id ${id}`))
      const shapes = new Set(idsOf(xml, 'p:cNvPr'))
      const animated = startTags(xml, 'p:spTgt').map(tag => rawAttr(tag, 'spid') ?? '')
      problems.push(...animated.filter(id => !shapes.has(id)).map(id => `${path}: animates the shape ${id}, which is not there`))
      layoutIds.push(...idsOf(xml, 'p:sldLayoutId'))
    }
    if (path === 'ppt/presentation.xml') {
      const xml = (await archive.text(path))!
      layoutIds.push(...idsOf(xml, 'p:sldMasterId'))
      problems.push(...repeated(idsOf(xml, 'p:sldId')).map(id => `${path}: two slides have the id ${id}`))
    }
  }
  // Masters and layouts share their ids.
  return [...problems, ...repeated(layoutIds).map(id => `two masters or layouts have the id ${id}`)]
}

function idsOf(xml: string, name: string): string[] {
  return startTags(xml, name).map(tag => rawAttr(tag, 'id') ?? '')
}

function repeated(ids: readonly string[]): string[] {
  return ids.filter((id, at) => ids.indexOf(id) !== at)
}
