/**
 * The English words of the Markdown editor, whose keys are the pattern for the other languages.
 * plainText and textView read alike here but have to stay two keys, since Japanese, for one, has a
 * different word for each.
 */
export const WORDS = {
  paragraphStyle: 'Paragraph style',
  plainText: 'Text',
  code: 'Code',
  taskList: 'Task list',
  quote: 'Quote',
  codeBlock: 'Code block',
  formula: 'Formula',
  rule: 'Horizontal line',
  view: 'View',
  textView: 'Text',
  splitView: 'Text and preview',
  previewView: 'Preview',
  linkText: 'link text',
  column: 'Column {number}',
  words: 'Words: {count}',
  characters: 'Characters: {count}',
  previewStuck: 'This text is too intricate for a preview. You can go on writing.',
  placeholder: 'Start writing…',
  openFailed: 'The document could not be opened: {error}',
  picturesLeftOut: 'Pictures that were not found, and are missing in the new document: {names}',
}

/**
 * Values are widened to string, so that translations differ in wording but not in keys.
 */
export type MarkdownStrings = Record<keyof typeof WORDS, string>
