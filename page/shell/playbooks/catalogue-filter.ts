/*
 * Narrows a list of playbooks by free text and two codes. The filter is a plain value held by the
 * caller, and ALL_PLAYBOOKS is the one that lets everything through.
 */
import { searchedText } from '../../../common'
import type { PlaybookSummary } from '../../../main/service/records/playbooks'
import type { Texts } from '../../strings'
import type { ShellKey } from '../strings'
import { contractTypeLabel } from './vocabulary'

export interface CatalogueFilter {
  query: string
  /** "all", or a code. */
  scope: string
  contractType: string
}

export const ALL_PLAYBOOKS: CatalogueFilter = { query: '', scope: 'all', contractType: 'all' }

/** Those that hold every word of the query somewhere, in the order in which they came. */
export function filterPlaybooks(
  items: readonly PlaybookSummary[],
  { query, scope, contractType }: CatalogueFilter,
  t: Texts<ShellKey>,
): PlaybookSummary[] {
  // Blank text leaves no words, and every() on an empty list is true, so only the codes decide
  // then.
  const words = searchedText(query).split(/\s+/).filter(Boolean)
  return items.filter(item => {
    if (scope !== 'all' && item.scope !== scope) return false
    if (contractType !== 'all' && item.contractType !== contractType) return false
    const { title, description, sideLabel, counterpartyLabel } = item
    // The contract type is searched by its label, not its code.
    const text = searchedText([title, description, sideLabel, counterpartyLabel, contractTypeLabel(item.contractType, t)].join(' '))
    return words.every(word => text.includes(word))
  })
}
