import type { DocsStrings } from './en'

export const FR: DocsStrings = {
  untitled: 'Document',

  pageOf: 'Page {page} sur {pages}',
  pagesSoFar: 'Page {page}',
  printing: 'Préparation des pages…',

  style: 'Style',
  normalText: 'Texte normal',
  clauses: 'Clauses numérotées (1, 1.1, 1.1.1)',
  indentMore: 'Augmenter le retrait',
  indentLess: 'Diminuer le retrait',
  rightToLeft: 'Paragraphe de droite à gauche',

  tableSize: 'Tableau de {columns} colonnes et {rows} lignes',
  rowAbove: 'Insérer une ligne au-dessus',
  rowBelow: 'Insérer une ligne en dessous',
  columnLeft: 'Insérer une colonne avant',
  columnRight: 'Insérer une colonne après',
  deleteRow: 'Supprimer la ligne',
  deleteColumn: 'Supprimer la colonne',
  deleteTable: 'Supprimer le tableau',
  mergeCells: 'Fusionner les cellules',
  splitCell: 'Fractionner la cellule',
  headerRow: 'Répéter la première ligne sur chaque page',
  cellColour: 'Couleur de la cellule',

  linkAddress: 'Adresse',
  linkHint: 'Une adresse web ou une adresse e-mail',
  removeLink: 'Supprimer le lien',
  linkRefused: 'Ce n’est ni une adresse web ni une adresse e-mail.',

  indentStart: 'Retrait avant le texte',
  indentEnd: 'Retrait après le texte',
  firstLine: 'Première ligne',
  spaceBefore: 'Espace au-dessus',
  spaceAfter: 'Espace en dessous',

  paperSize: 'Format du papier',
  orientation: 'Orientation',
  portrait: 'Portrait',
  landscape: 'Paysage',
  marginTop: 'Marge supérieure',
  marginBottom: 'Marge inférieure',
  marginLeft: 'Marge gauche',
  marginRight: 'Marge droite',

  words: 'Mots',
  characters: 'Caractères',
  charactersNoSpaces: 'Caractères sans les espaces',
  paragraphs: 'Paragraphes',
  pages: 'Pages',

  author: 'Auteur',
  readOnly: 'Ce document est protégé : il peut être lu, mais pas modifié.',
  reply: 'Répondre',
  deleteComment: 'Supprimer le commentaire',
  acceptAll: 'Accepter toutes les modifications',
  rejectAll: 'Refuser toutes les modifications',
  trackChanges: 'Suivre les modifications',

  linkedPicture: 'Image liée',
  object: 'Objet',
}
