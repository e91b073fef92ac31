// Consecutive runs that look and behave alike become one.

import type { DocRun, RevisionInfo } from '../../model'

/** What is no plain text stays by itself. */
const LONE_FIELDS = ['noteRef', 'xeTerm', 'refField', 'instrField', 'fieldXml', 'math', 'ruby', 'image', 'rangeMarkXml'] as const

/** The other character fields follow from `rawRPr`. */
const COMPARED_FIELDS = ['color', 'sizeHalfPoints', 'font', 'fontAscii', 'csFont', 'highlight', 'vertAlign', 'styleId'] as const
const COMPARED_FLAGS = ['cs', 'bold', 'italic', 'underline', 'strike'] as const

/** A merged run keeps every field of its first. */
export function mergeRuns(runs: readonly DocRun[]): DocRun[] {
  const merged: DocRun[] = []
  for (const run of runs) {
    const last = merged.at(-1)
    if (last && sameStyle(last, run)) last.text += run.text
    else merged.push({ ...run })
  }
  return merged
}

function sameStyle(one: DocRun, other: DocRun): boolean {
  return (
    (one.rawRPr ?? '') === (other.rawRPr ?? '') &&
    LONE_FIELDS.every(field => one[field] === undefined && other[field] === undefined) &&
    COMPARED_FIELDS.every(field => one[field] === other[field]) &&
    COMPARED_FLAGS.every(flag => Boolean(one[flag]) === Boolean(other[flag])) &&
    one.link?.href === other.link?.href &&
    (one.link?.rId ?? '') === (other.link?.rId ?? '') &&
    sameControls(one, other) &&
    (one.commentIds ?? []).join('\n') === (other.commentIds ?? []).join('\n') &&
    sameRevision(one.ins, other.ins) &&
    sameRevision(one.del, other.del)
  )
}

/** Equal controls side by side are still two. */
function sameControls({ controls = [] }: DocRun, { controls: others = [] }: DocRun): boolean {
  return controls.length === others.length && controls.every((control, index) => control === others[index])
}

function sameRevision(one: RevisionInfo | undefined, other: RevisionInfo | undefined): boolean {
  return one === other || (one?.author === other?.author && one?.date === other?.date && one?.id === other?.id)
}
