/*
 * The French words of the Markdown editor, addressing the user as "vous".
 */
import type { MarkdownStrings } from './en'

/**
 * A space stands before each colon, as French wants it. The apostrophe in "d’ouvrir" is the curved
 * one, which doesn't end the string as a straight one would.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Style de paragraphe',
  plainText: 'Texte',
  code: 'Code',
  taskList: 'Liste de tâches',
  quote: 'Citation',
  codeBlock: 'Bloc de code',
  formula: 'Formule',
  rule: 'Ligne horizontale',
  view: 'Affichage',
  textView: 'Texte',
  splitView: 'Texte et aperçu',
  previewView: 'Aperçu',
  linkText: 'texte du lien',
  column: 'Colonne {number}',
  words: 'Mots : {count}',
  characters: 'Caractères : {count}',
  previewStuck: 'Ce texte est trop complexe pour un aperçu. Vous pouvez continuer à écrire.',
  placeholder: 'Commencez à écrire…',
  openFailed: 'Impossible d’ouvrir le document : {error}',
  picturesLeftOut: 'Images introuvables, absentes du nouveau document : {names}',
}
