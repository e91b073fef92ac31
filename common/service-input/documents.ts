// Requests about documents, the library, drafts, templates and reviews. These are shaped, never refused.

import { recordOf } from '../json-fields'
import { label, oneOf, positive } from './fields'
import { documentId, uuidOf } from './ids'
import { KESTRO_INPUT_MAX as MAX } from './limits'

export const FILE_TEMPLATE_CATEGORIES = [
  'contract',
  'amendment',
  'claim',
  'cassation',
  'demand',
  'settlement',
  'opinion',
  'authority',
  'corporate',
] as const

export const FILE_TEMPLATE_KINDS = [
  'claim',
  'defence',
  'appeal',
  'cassation',
  'pretrial-claim',
  'contract',
  'amendment',
  'settlement',
  'charter',
  'power-of-attorney',
  'minutes',
  'legal-opinion',
  'other',
] as const

const LIBRARY_HITS = 8

export function cloudDocsQuery(query: unknown) {
  const { page, search } = recordOf(query)
  return { page: Math.max(1, Math.floor(positive(page) ?? 1)), search: label(search, MAX.documentSearch) }
}

/** Nothing for whatever else a page says. */
export function wantedVersion(version: unknown) {
  return oneOf(['own', 'current'] as const, version)
}

export function librarySearchInput(input: unknown) {
  const { query, onlyMine, limit } = recordOf(input)
  return {
    query: label(query, MAX.libraryQuery),
    onlyMine: onlyMine === true,
    limit: Math.min(positive(limit) ?? LIBRARY_HITS, MAX.libraryLimit),
  }
}

export function draftingStartInput(input: unknown) {
  const { instructions, libraryTemplateId, templateDocumentId, projectUuid, enrichment, continueTaskId } = recordOf(input)
  return {
    instructions: label(instructions, MAX.draftingInstructions),
    libraryTemplateId: positive(libraryTemplateId) ?? null,
    templateDocumentId: documentId(templateDocumentId),
    projectUuid: uuidOf(projectUuid),
    enrichment: oneOf(['rag', 'full'] as const, enrichment) ?? ('off' as const),
    continueTaskId: positive(continueTaskId) ?? null,
  }
}

export function fileTemplateInput(input: unknown) {
  const { title, description, category, kind } = recordOf(input)
  return {
    // The assistant reads the titles as a list with one line for each.
    title: label(title, MAX.documentName).replace(/\s+/g, ' '),
    description: label(description, MAX.documentName),
    category: oneOf(FILE_TEMPLATE_CATEGORIES, category) ?? FILE_TEMPLATE_CATEGORIES[0],
    kind: oneOf(FILE_TEMPLATE_KINDS, kind) ?? null,
  }
}

export function skipRuleIds(ids: unknown): string[] {
  if (!Array.isArray(ids)) return []
  return ids
    .slice(0, MAX.ruleIds)
    .map(id => label(id, MAX.ruleId))
    .filter(id => id !== '')
}
