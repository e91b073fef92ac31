// Every op, in words for whoever sends them: a refusal ends with them, and the assistant's tools are made from them.

import { CHARTS, CHART_TYPES } from '../../../charts/kinds'

/**
 * An entry of `DOCS` is checked against this shape by `satisfies`, so a misspelt field or an
 * unknown group fails to compile. `sig` is not parsed here: `opUsage` prints it as it stands,
 * which means that a change of its wording changes what senders of a refused op read. Both flags
 * can only be `true` or `false` as typed, so an op that may be offered leaves `aiCallable` out
 * instead of setting it to true.
 */
export interface OpDoc {
  group: 'text' | 'element' | 'insert' | 'table' | 'slide' | 'deck'
  /** The op's own fields, in a notation that language models know. */
  sig?: string
  /** Not to be offered to the assistant, which has tools of its own for it, or cannot know what it takes. */
  aiCallable?: false
  /** Has no signature yet. */
  pending?: true
}

/**
 * Taken from the keys of `DOCS`, so a new entry there is all it takes to make a new name valid.
 * This works because `DOCS` is declared with `as const satisfies`; annotated as a `Record<string,
 * OpDoc>` it would lose its literal keys, and any string would count as an op name. The type may
 * stand above the constant, since types are not evaluated at run time.
 */
export type OpName = keyof typeof DOCS

/** Stacked columns are the only variant that is told, right behind the others. */
const CHART_KINDS = [...new Set(CHART_TYPES.map(type => CHARTS[type].onSlides.kind))].toSpliced(1, 0, 'barStacked')

/** In the order in which a refusal lists them. */
const DOCS = {
  deleteElement: { group: 'element', sig: '{} — no fields besides target' },
  setFill: { group: 'element', sig: '{fill:"#RRGGBB"|"none"|{stops:[{pos,color}],angle?}}' },
  setStroke: { group: 'element', sig: '{stroke:{color:"#RRGGBB",widthEmu}|null} — null removes the outline' },
  setText: {
    group: 'text',
    sig: '{paragraphs:[{runs:[{text,bold?,italic?,fontSize?,color?}],align?}]} (group children: add group:"<group id>")',
  },
  setFont: {
    group: 'text',
    sig: '{font:{fontFamily?,fontSizePt?,bold?,italic?,underline?,strike?,color?,baseline?:percent}} — merges onto every run of the element',
  },
  setParagraphFormat: { group: 'text', sig: '{format:{align?,bullet?,lineSpacingPct?,spaceBeforePt?,spaceAfterPt?}}' },
  setTransform: { group: 'element', sig: '{box:{x,y,cx,cy},rotDeg?} (group children: absBox instead of box, plus group:"<group id>")' },
  setConnectorEndpoints: { group: 'element', sig: '{p1:{x,y},p2:{x,y},start?:{targetId,idx}|null,end?:{targetId,idx}|null}' },
  flipElements: { group: 'element', sig: '{els:[id,…],axis:"h"|"v"} — target.el unused' },
  setPictureSrcRect: { group: 'element', sig: '{srcRect:{l,t,r,b}|null} — crop fractions 0..1, null removes the crop' },
  setPictureOpacity: { group: 'element', sig: '{opacity:0..1}' },
  reorderElement: { group: 'element', sig: '{dir:"front"|"back"|"forward"|"backward"}' },
  groupElements: { group: 'element', sig: '{els:[id,id,…]} — at least two ids; target.el unused' },
  ungroupElement: { group: 'element', sig: '{} — target.el is the group or diagram' },
  setShapeGeometry: { group: 'element', sig: '{prst:"<OOXML preset geometry name>"}' },
  setShapeAdjust: { group: 'element', sig: '{adjust:{<gdName>:number,…}} — preset-geometry avLst values (group children: add group)' },
  setTextAnchor: { group: 'element', sig: '{anchor:"top"|"middle"|"bottom"}' },
  setTextBodyProps: {
    group: 'element',
    sig: '{props:{vert?:"horz"|"eaVert"|"vert"|"vert270"|"wordArtVert",autofit?:"none"|"shrink"|"resize",insets?:{l?,t?,r?,b?} (EMU),wrap?:boolean}}',
  },
  setEffects: {
    group: 'element',
    sig: '{effects:{shadow?:{color:"#RRGGBB(AA)",blurRad,dist,dirDeg,inner?,sx?,sy?,kxDeg?}|null,glow?:{color,radius}|null,reflection?:{blurRad,startA(0..1),endPos(0..1),dist}|null,softEdge?:EMU|null}} — null clears; EMU distances (12700/pt)',
  },
  setLink: { group: 'element', sig: '{link:{kind:"url",url}|{kind:"slide",slideIndex}|null}' },
  setImageFill: {
    group: 'element',
    sig: '{source:{mediaPath}|{bytes:base64|dataURL,ext},tile?} — use the image tools instead',
    aiCallable: false,
  },
  addElement: {
    group: 'insert',
    sig: '{kind:"textbox"|<preset geometry>,offset:{x,y,cx,cy},paragraphs?,fill?:"#RRGGBB",stroke?:{color:"#RRGGBB",widthEmu}}',
  },
  addPicture: { group: 'insert', sig: '{bytes:base64|dataURL,ext?,offset} — use insert_web_image instead', aiCallable: false },
  replacePicture: { group: 'insert', sig: '{bytes:base64|dataURL,ext?} — use replace_image instead', aiCallable: false },
  addTable: { group: 'insert', sig: '{rows,cols,offset:{x,y,cx,cy}}' },
  addChart: {
    group: 'insert',
    sig: `{kind:${CHART_KINDS.map(kind => `"${kind}"`).join('|')},categories:[…],series:[{name,values:[…],areShares?,typedFormat?:'#,##0 "€"'}],offset,title?}`,
  },
  addSmartArt: {
    group: 'insert',
    sig: '{layout:"list"|"process"|"cycle"|"pyramid"|"matrix"|"venn"|"hierarchy",items:[…],offset} — at most 8 items',
  },
  addMedia: { group: 'insert', sig: '{kind:"video"|"audio",bytes:base64|dataURL,ext,offset}', aiCallable: false },
  addModel3d: { group: 'insert', sig: '{bytes,ext,offset} — bytes payload', aiCallable: false },
  pasteChart: { group: 'insert', sig: '{xml,offset} — clipboard payload', aiCallable: false },
  pasteElements: { group: 'insert', sig: '{items,dx,dy} — clipboard payload', aiCallable: false },
  setTableCell: { group: 'table', sig: '{row,col,paragraphs}' },
  tableMerge: { group: 'table', sig: '{kind:"merge-right"|"merge-down"|"split",row,col}|{kind:"merge-block",row,col,toRow,toCol}' },
  tableStructure: { group: 'table', sig: '{kind:"insert-row"|"delete-row"|"insert-col"|"delete-col",index,before?}' },
  setTableRowHeight: { group: 'table', sig: '{row,hEmu}' },
  setTableCellAnchor: { group: 'table', sig: '{row,col,anchor:"top"|"middle"|"bottom"}' },
  setTableColWidth: { group: 'table', sig: '{col,wEmu}' },
  setTableStyle: { group: 'table', sig: '{edit:TableStyleEdit} — use the edit_table_style tool instead', aiCallable: false },
  setChart: { group: 'table', sig: '{patch:ChartEdit} — use the edit_chart tool instead', aiCallable: false },
  deleteSlide: { group: 'slide', sig: '{}' },
  duplicateSlide: { group: 'slide', sig: '{}' },
  addBlankSlide: { group: 'slide', sig: '{} — inserts after target.slide' },
  addSlideWithLayout: { group: 'slide', sig: '{layoutPath} — layout part path; not discoverable from tool results', aiCallable: false },
  pasteSlide: { group: 'slide', sig: '{afterIndex,bundle|png,mode?} — clipboard payload', aiCallable: false },
  insertSlidePptx: {
    group: 'slide',
    sig: '{source,at?,replace?} — generated-page landing payload (use generate_deck/regenerate_slide)',
    aiCallable: false,
  },
  moveSlide: { group: 'slide', sig: '{to} — 0-based destination index' },
  setSlideLayout: { group: 'slide', sig: '{layoutPath?} — layout part path; not discoverable from tool results', aiCallable: false },
  setSlideSize: { group: 'deck', sig: '{cx,cy} — EMU page size, whole deck' },
  setBackground: {
    group: 'slide',
    sig: '{kind:"solid"|"gradient"|"reset"|"graphics"|"image",color?,from?,to?,angleDeg?,radial?,hidden?} — image kind needs a bytes source (use set_slide_background)',
  },
  setHidden: { group: 'slide', sig: '{hidden:boolean}' },
  setTransition: { group: 'slide', sig: '{kind:"none"|"fade"|"push"|"wipe"|…}' },
  setAdvanceTime: { group: 'slide', sig: '{ms:number|null} — auto-advance; null clears' },
  setAnimations: { group: 'slide', pending: true, aiCallable: false },
  findReplace: { group: 'deck', sig: '{find,replace,matchCase?,slideIndex?} — whole deck unless slideIndex' },
  applyHeaderFooter: {
    group: 'deck',
    sig: '{settings:{footer?,slideNum?,date?,dateAuto?}} — every slide; null or false removes, what is left out stays',
  },
  setSections: { group: 'deck', sig: '{sections:[{id,name,slideIndices},…]} — full replace' },
  addSection: { group: 'deck', sig: '{atSlideIndex,name}' },
  renameSection: { group: 'deck', sig: '{id,name}' },
  removeSection: { group: 'deck', sig: '{id} — keeps the slides' },
  moveSection: { group: 'deck', sig: '{id,dir:"up"|"down"}' },
  setNotes: { group: 'slide', sig: '{text} — speaker notes' },
  addComment: { group: 'slide', sig: '{text,author}' },
  deleteComment: { group: 'slide', sig: '{authorId,idx}' },
  applyTheme: {
    group: 'deck',
    sig: '{name,colors:{dk1?,lt1?,dk2?,lt2?,accent1?..accent6?,hlink?,folHlink?},majorFont?,minorFont?} — "#RRGGBB" slots, whole deck',
  },
} as const satisfies Record<string, OpDoc>

/**
 * The same object as `DOCS` under a wider type, not a copy. In `DOCS` each entry has its own
 * literal type, and `setAnimations` has no `sig` at all, so reading `.sig` by an arbitrary name
 * would not compile there. Here each entry is an `OpDoc`, whose optional fields can be read for
 * any name. `Readonly` holds for the compiler only; nothing is frozen at run time.
 */
export const OP_DOCS: Readonly<Record<OpName, OpDoc>> = DOCS

/**
 * Names come from outside, so own keys alone may count. With `in`, or by looking whether
 * `DOCS[name]` is there, "constructor" and "toString" would pass as ops, because every plain
 * object inherits them. The answer also narrows the type, which is what lets `opUsage` index
 * `OP_DOCS` with a string that it was given.
 */
export function isOpName(name: string): name is OpName {
  return Object.hasOwn(DOCS, name)
}

/** Nothing for names that are no ops, and for ops without a signature. */
export function opUsage(name: string): string | undefined {
  // Two cases end in undefined: a name that is not in `DOCS`, such as "setColour", and an op whose
  // entry has no `sig`, such as "setAnimations". The name must be checked before the lookup, or an
  // unknown one would fail on reading `sig` of undefined and hide the error that was to be told.
  const sig = isOpName(name) ? OP_DOCS[name].sig : undefined
  // `opUsage("setHidden")` gives "Usage: setHidden {hidden:boolean}". `failureOf` sets this on a
  // line of its own, behind the error and the note on atomic scripts, and leaves that line out
  // when it gets undefined. So a missing signature has to stay undefined; an empty text would add
  // a blank line to the message.
  return sig === undefined ? undefined : `Usage: ${name} ${sig}`
}
