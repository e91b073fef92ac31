import { EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { parseDocx, type ParsedDocx } from '../../main/docx'
import { openInEditor, paragraphsOf, savedFrom } from './docs-editor-files'
import { withoutChangeIds } from './docx-changes'
import { corpusFiles, readCorpusFile } from './files'
import { withRevision } from '../../modules/docs/model/read-document'
import { runsOf } from '../../modules/docs/records/runs'
import { storyAt } from '../../modules/docs/model/stories'

test.each(corpusFiles('docx', /^(?!encrypted|broken).*\.doc[xm]$/))('%s comes back as it was but for what is changed', async name => {
  const bytes = readCorpusFile('docx', name)
  const opened = await openInEditor(bytes)
  const { doc, file } = opened
  doc.check()
  expect(await savedFrom(opened, doc)).toBe(bytes)
  doc.forEach(node => {
    const block = file.blocks[Number(node.attrs.source)]!
    if (node.type.name === 'paragraph' && 'runs' in block) {
      const shown = expect(runsOf(node.content))
      const runs = withRevision(block.runs, block.blockRevision)
      // What is filled in stands around the text of its paragraph as well.
      if (block.sdtShell) shown.toMatchObject(runs)
      else shown.toEqual(runs)
    }
  })

  const places = paragraphsOf(doc)
  const inTables = places.filter(at => doc.resolve(at).depth > 0)
  const inStory = places.find(at => storyAt(doc.resolve(at)))
  const changed = [...new Set([places[0], inTables[0], inStory, inTables.at(-1)])].filter(at => at !== undefined)
  const { tr } = EditorState.create({ doc })
  for (const at of changed.toSorted((a, b) => b - a)) tr.insertText('Fairchild & Sons ', at + 1)
  const saved = await parseDocx(await savedFrom(opened, tr.doc))
  const before = new Set(paragraphTexts(file))
  expect(paragraphTexts(saved).filter(text => !before.has(text))).toHaveLength(changed.length)
  expect(saved.blocks.map(block => block.type)).toEqual(file.blocks.map(block => block.type))
})

/** The main part, headers, footers and notes, cut at the start of each paragraph. */
function paragraphTexts({ internal, stories }: ParsedDocx): string[] {
  const beside = [...stories.values()].flat().map(block => block.originalXml)
  return withoutChangeIds([internal.documentXml, ...beside].join('')).split(/(?=<w:p[\s>])/)
}
