// A playbook of the service, the firm's copy of it, which lags behind, and one of the user's own.

import type { Firm } from './firm'
import type { StoredPlaybook } from './playbook-records'
import { ruleWith } from './playbooks'

/**
 * Builds playbooks out of three shared rules and stores them in the firm through one local helper.
 * Versions are lists of rules, oldest first, and a changed rule is a spread copy, so the shared
 * constants stay as they are for the other playbooks. The firm's copy refers to the service's
 * playbook by the id that the helper returns, so the original has to be added first.
 */
const PENALTY = ruleWith({
  id: 'penalty',
  clauseType: 'liability',
  title: 'Penalty for late delivery',
  position: '0.1 % of the price for each day, at most 10 %.',
  fallback: '0.05 % for each day, for a longer warranty.',
  redLine: 'without limit',
  severity: 'high',
  guidance: 'Articles 810 to 812 of the Civil Code.',
})
const PAYMENT = ruleWith({ id: 'payment', clauseType: 'payment', title: 'Payment', position: 'Thirty days from the invoice.' })
const DISPUTES = ruleWith({ id: 'disputes', clauseType: 'disputes', title: 'Disputes', position: 'The courts of Lisbon.', severity: 'low' })

/**
 * Needs a first user in the firm, who becomes owner of the organization's and the personal
 * playbook.
 */
export function addExamplePlaybooks(firm: Firm): void {
  const [{ id: ownerId }] = firm.users as [{ id: number }]
  const supply = {
    contractType: 'supply',
    side: 'buyer',
    sideLabel: 'Comprador',
    counterpartyLabel: 'Fornecedor',
    description: 'Goods bought from suppliers in Portugal.',
  }
  // The defaults stand for a playbook that follows no other; the firm's copy replaces both.
  const add = (playbook: Omit<StoredPlaybook, 'id' | 'followedVersion' | 'sourcePlaybookId'> & Partial<StoredPlaybook>): number => {
    const id = firm.newId()
    firm.playbooks.push({ id, followedVersion: 0, sourcePlaybookId: null, ...playbook })
    return id
  }
  const original = add({
    ...supply,
    title: 'Supply: the buyer',
    ownerId: null,
    scope: 'service',
    contours: ['pt'],
    versions: [
      [PENALTY, PAYMENT],
      [{ ...PENALTY, position: '0.2 % of the price for each day, at most 20 %.' }, PAYMENT, DISPUTES],
    ],
  })
  // Follows version 1 while the original has two, so it lacks the raised penalty and the rule on
  // disputes.
  add({
    ...supply,
    title: 'Supply: our terms',
    ownerId,
    scope: 'organization',
    sourcePlaybookId: original,
    followedVersion: 1,
    versions: [[{ ...PENALTY, fallback: null }, PAYMENT]],
  })
  // The contract type and side come after the spread, or those of supply would win.
  add({ ...supply, title: 'Confidentiality', contractType: 'nda', side: 'receiving', ownerId, scope: 'personal', versions: [[DISPUTES]] })
  add({ ...supply, title: 'Поставка: покупатель', ownerId: null, scope: 'service', contours: ['ru'], versions: [[PENALTY]] })
}
