// Runs that hold more than one thing, cut so that each piece becomes a run of the model.

import { attrsOf, childrenOf, findChild, findChildren, nameOf, serializeXNode, type XNode } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'

/** Beside other content these get a run of their own, since they say what the whole run is. */
const LONE_CHILDREN = ['w:fldChar', 'w:ruby', 'w:footnoteReference', 'w:endnoteReference', 'w:footnoteRef', 'w:endnoteRef', 'w:sym']
const PICTURE_CHILDREN = ['w:drawing', 'w:pict', 'w:object', 'mc:AlternateContent']

/** A run cut so that field marks, phonetic guides, notes and symbols stand alone, and pictures behind the text that comes before them. */
export function piecesOf(run: XNode, withPictures: boolean): XNode[] {
  const children = childrenOf(run)
  const rPr = findChild(run, 'w:rPr')
  const content = children.filter(child => child !== rPr)
  if (content.length < 2) return [run]
  const endsPiece = withPictures && content.slice(0, -1).some(child => PICTURE_CHILDREN.includes(nameOf(child)!))
  if (!endsPiece && !content.some(isLone)) return [run]

  const pieces: XNode[][] = [[]]
  for (const child of content) {
    const last = pieces.at(-1)!
    if (isLone(child)) pieces.push([child], [])
    else if (endsPiece && PICTURE_CHILDREN.includes(nameOf(child)!)) {
      last.push(child)
      pieces.push([])
    } else last.push(child)
  }
  return pieces.filter(piece => piece.length > 0).map(piece => ({ 'w:r': rPr ? [rPr, ...piece] : piece, ':@': attrsOf(run) }))
}

/** A note with a mark of its own is one with the text of that mark. */
function isLone(child: XNode): boolean {
  return (LONE_CHILDREN.includes(nameOf(child)!) && !hasOwnMark(child)) || isMoreThanCharacter(child)
}

/** The run stands for one character with properties that no text has. */
export function isMoreThanText(run: XNode): boolean {
  return childrenOf(run).some(isMoreThanCharacter)
}

function isMoreThanCharacter(child: XNode): boolean {
  const name = nameOf(child)
  return name === 'w:ptab' || (name === 'w:br' && attrsOf(child)['w:clear'] !== undefined)
}

/** Drawings of a run, as a run of their own. Newer symbols come in the same way, but have a character. */
export function drawingsOf(run: XNode): XNode | undefined {
  const drawings = childrenOf(run).filter(
    child => PICTURE_CHILDREN.includes(nameOf(child)!) && /<w:(?:drawing|pict|object)[\s>]/.test(serializeXNode(child)),
  )
  return drawings.length > 0 ? { ...run, 'w:r': [...findChildren(run, 'w:rPr'), ...drawings] } : undefined
}

export function hasOwnMark(reference: XNode): boolean {
  return isOnValue(attrsOf(reference)['w:customMarkFollows'] ?? 'off')
}
