// The workbook part after a change of the set of sheets: their list, the names that belong to one of them, and the active tab.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import {
  ElementFinder,
  attributeText,
  element,
  findElements,
  indexAttr,
  rawAttrs,
  readRoot,
  setAttrs,
  startTagOf,
  tagEnd,
} from '../../../office-graphics/markup'
import { SheetEditError } from './errors'
import { parseSheetElements, type SheetElement } from './sheet-elements'
import { finalNameOf, renamesOf, type AddedSheet, type SheetPlan } from './sheet-plan'

const RELATIONSHIPS = /\/relationships$/

export function applySheetPlanToWorkbookXml(workbookXml: string, plan: SheetPlan, added: readonly AddedSheet[]): string {
  const root = readRoot(workbookXml)
  const list = root?.children.find(child => child.name === 'sheets')
  if (!root || !list) throw new SheetEditError('The workbook has no list of sheets.')
  const saved = parseSheetElements(workbookXml)
  const renames = renamesOf(plan)
  const final = new Map<string, { xml: string; hidden: boolean }>()
  for (const { name, xml, hidden } of saved) {
    const newName = renames.get(name)
    if (!plan.removals.includes(name))
      final.set(newName ?? name, { xml: newName === undefined ? xml : withTag(xml, { name: newName }), hidden })
  }
  const naming = relationshipNaming(workbookXml.slice(root.from, root.contentFrom), saved)
  for (const { name, sheetId, relationshipId } of added) {
    const xml = `<sheet${attributeText('name', name)}${attributeText('sheetId', sheetId)}${naming(relationshipId)}/>`
    final.set(name, { xml, hidden: false })
  }
  for (const { sheetName, hidden } of plan.hiddenChanges ?? []) {
    const name = finalNameOf(sheetName, plan)
    const sheet = final.get(name)
    if (!sheet) throw new SheetEditError(`Sheet "${sheetName}" was not found for a visibility change.`)
    final.set(name, { xml: withTag(sheet.xml, { state: hidden ? 'hidden' : null }), hidden })
  }
  const names = withSheetsWithoutPart(plan, saved)
  const order = names.flatMap(name => final.get(name) ?? [])
  if (names.length !== final.size || new Set(order).size !== final.size) {
    throw new SheetEditError('The sheet order does not match the final sheet set.')
  }
  if (order.every(({ hidden }) => hidden)) throw new SheetEditError('A workbook needs at least one visible sheet.')

  const positions = [
    ...saved.map(({ name }) => (plan.removals.includes(name) ? undefined : names.indexOf(renames.get(name) ?? name))),
    // Copies have names of their own already.
    ...added.map(({ name }) => names.indexOf(name)),
  ]
  return applySplices(workbookXml, [
    { from: list.contentFrom, to: list.contentTo, insert: order.map(({ xml }) => xml).join('') },
    ...moveScopedNames(workbookXml, positions),
    ...moveActiveTab(
      workbookXml,
      positions,
      order.map(({ hidden }) => !hidden),
      list.from,
    ),
  ])
}

/** Nobody who plans a save sees the modules of old macros, which have no part. Each stays behind the sheet that it follows. */
function withSheetsWithoutPart(plan: SheetPlan, saved: readonly SheetElement[]): string[] {
  const renames = renamesOf(plan)
  const names = [...plan.order]
  let place = 0
  for (const { name, relationshipId } of saved) {
    if (!relationshipId) names.splice(place++, 0, name)
    else if (!plan.removals.includes(name)) place = names.indexOf(renames.get(name) ?? name) + 1
  }
  return names
}

/** Names that belong to a sheet count its position. Those of removed sheets go, and the list with the last of them. */
function moveScopedNames(workbookXml: string, positions: readonly (number | undefined)[]): Splice[] {
  const section = readRoot(workbookXml)?.children.find(child => child.name === 'definedNames')
  if (!section) return []
  const names = Array.from(new ElementFinder(workbookXml).all('definedName', section.contentFrom, section.contentTo))
  const changes = names.map(({ from, contentFrom, to }): Splice | undefined => {
    const tag = workbookXml.slice(from, contentFrom)
    const old = indexAttr(tag, 'localSheetId')
    if (old === undefined) return undefined
    const moved = positions[old]
    return moved === undefined ? { from, to, insert: '' } : { from, to: contentFrom, insert: setAttrs(tag, { localSheetId: moved }) }
  })
  if (names.length > 0 && changes.every(change => change?.insert === '')) return [{ from: section.from, to: section.to, insert: '' }]
  return changes.flatMap(change => change ?? [])
}

/** Each window has an active tab, which cannot be a hidden one, and a first one that it shows. `before`: where the list of windows ends. */
function moveActiveTab(
  workbookXml: string,
  positions: readonly (number | undefined)[],
  isShown: readonly boolean[],
  before: number,
): Splice[] {
  const windows = findElements(workbookXml, 'workbookView')
  // Other programs then take the first sheet.
  if (!isShown[0] && findElements(workbookXml, 'bookViews').length === 0) {
    const insert = element('bookViews', {}, element('workbookView', { activeTab: isShown.indexOf(true) }))
    return [{ from: before, to: before, insert }]
  }
  return windows.flatMap(({ from, contentFrom }) => {
    const tag = workbookXml.slice(from, contentFrom)
    const active = indexAttr(tag, 'activeTab')
    const moved = active === undefined ? 0 : (positions[active] ?? -1)
    const activeTab = isShown[moved] ? moved : isShown.indexOf(true)
    const changes: Record<string, number | null> = activeTab === (active ?? 0) ? {} : { activeTab }
    if ((indexAttr(tag, 'firstSheet') ?? 0) >= isShown.length) changes.firstSheet = null
    return Object.keys(changes).length === 0 ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, changes) }]
  })
}

function withTag(element: string, changes: Parameters<typeof setAttrs>[1]): string {
  const end = tagEnd(element, 0)
  return setAttrs(element.slice(0, end), changes) + element.slice(end)
}

/** How a sheet names its relationship. Some programs bind the prefix for this in each sheet by itself. */
function relationshipNaming(rootTag: string, saved: readonly SheetElement[]): (id: string) => string {
  const bindingOf = (tag: string): [name: string, value: string] | undefined =>
    Array.from(rawAttrs(tag)).find(([name, value]) => name.startsWith('xmlns:') && RELATIONSHIPS.test(value))
  const ofSheets = saved.map(({ xml }) => bindingOf(startTagOf(xml))).find(binding => binding !== undefined)
  const [name, value] = ofSheets ?? bindingOf(rootTag) ?? ['xmlns:r']
  const declaration = ofSheets ? ` ${name}="${value}"` : ''
  return id => `${declaration} ${name.slice('xmlns:'.length)}:id="${id}"`
}
