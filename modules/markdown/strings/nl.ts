/*
 * The Dutch words of the Markdown editor, addressing the user with the formal "U".
 */
import type { MarkdownStrings } from './en'

/**
 * linkText begins with a small letter, as in English, unlike the labels around it. The type checks
 * that the keys are complete, but not how a string is written.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Alineastijl',
  plainText: 'Tekst',
  code: 'Code',
  taskList: 'Takenlijst',
  quote: 'Citaat',
  codeBlock: 'Codeblok',
  formula: 'Formule',
  rule: 'Horizontale lijn',
  view: 'Weergave',
  textView: 'Tekst',
  splitView: 'Tekst en voorbeeld',
  previewView: 'Voorbeeld',
  linkText: 'linktekst',
  column: 'Kolom {number}',
  words: 'Woorden: {count}',
  characters: 'Tekens: {count}',
  previewStuck: 'Deze tekst is te ingewikkeld voor een voorbeeld. U kunt verder schrijven.',
  placeholder: 'Begin met schrijven…',
  openFailed: 'Het document kan niet worden geopend: {error}',
  picturesLeftOut: 'Afbeeldingen die niet zijn gevonden en in het nieuwe document ontbreken: {names}',
}
