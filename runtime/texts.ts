// Every text that the runtime shows by itself. The program hands over the table of its language; until then it speaks English.

export interface RuntimeTexts {
  /** A tag such as "pt-BR", for the document and for numbers and dates. */
  language: string
  direction: 'ltr' | 'rtl'

  ok: string
  cancel: string
  cut: string
  copy: string
  paste: string
  selectAll: string

  open: string
  save: string
  saveAs: string
  chooseFolder: string
  places: string
  home: string
  documents: string
  downloads: string
  computer: string
  parentFolder: string
  folder: string
  fileName: string
  fileType: string
  name: string
  size: string
  modified: string
  loading: string
  emptyFolder: string
  /** Where a folder is to be chosen. */
  onlyFiles: string
  noMatchingFiles: string
  noAccess: string
  noSuchFolder: string
  signsInName: string
  unreadableFolder: string
  noSuchFile: string
  newFolder: string
  create: string
  nameTaken: string
  folderNotCreated: string
  /** With "{name}". */
  replaceQuestion: string
  replaceWarning: string
  replace: string

  print: string
  printer: string
  copies: string
  pages: string
  /** Stands in the empty field for the pages. */
  allPages: string
  pagesExample: string
  noPrinter: string
  noPrinterHelp: string
  /** Where somebody asks for others. */
  pagesOfDocument: string
  printerRefuses: string
  printerRefusesHelp: string
  printerWaits: string
  printerWaitsHelp: string
  /** The document has left its queue without being printed. */
  printerGaveUp: string
  noPrintService: string
  noPrintAnswer: string
  noPrintServiceHelp: string

  /** Stands above an address or a path. */
  notOpened: string
}

export const ENGLISH: RuntimeTexts = {
  language: 'en-US',
  direction: 'ltr',

  ok: 'OK',
  cancel: 'Cancel',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',

  open: 'Open',
  save: 'Save',
  saveAs: 'Save As',
  chooseFolder: 'Choose Folder',
  places: 'Places',
  home: 'Home',
  documents: 'Documents',
  downloads: 'Downloads',
  computer: 'Computer',
  parentFolder: 'Parent Folder',
  folder: 'Folder',
  fileName: 'File name',
  fileType: 'File type',
  name: 'Name',
  size: 'Size',
  modified: 'Modified',
  loading: 'Loading…',
  emptyFolder: 'This folder is empty.',
  onlyFiles: 'This folder has only files.',
  noMatchingFiles: 'This folder has no files of this type.',
  noAccess: 'You do not have permission to see this folder.',
  noSuchFolder: 'This folder does not exist.',
  signsInName: 'A file name cannot contain “/”, “\\” or “:”.',
  unreadableFolder: 'This folder cannot be read.',
  noSuchFile: 'There is no file or folder with this name.',
  newFolder: 'New Folder',
  create: 'Create',
  nameTaken: 'A file or folder with this name already exists.',
  folderNotCreated: 'The folder could not be created.',
  replaceQuestion: '“{name}” already exists. Do you want to replace it?',
  replaceWarning: 'Its present content will be lost.',
  replace: 'Replace',

  print: 'Print',
  printer: 'Printer',
  copies: 'Copies',
  pages: 'Pages',
  allPages: 'All',
  pagesExample: 'For example: 1-5, 8',
  noPrinter: 'No printer is set up on this computer.',
  noPrinterHelp: 'Add a printer in the system settings, then print again.',
  pagesOfDocument: 'Pages of this document: {pages}',
  printerRefuses: '“{printer}” does not take the document.',
  printerRefusesHelp: 'Look after the printer, or choose another one.',
  printerWaits: '“{printer}” has not printed “{title}” yet.',
  printerWaitsHelp: 'The document waits there. Look after the printer: it may be switched off or need paper.',
  printerGaveUp: '“{printer}” has given up “{title}” without printing it.',
  noPrintService: 'The print service of this computer is not running.',
  noPrintAnswer: 'The print service of this computer is not responding.',
  noPrintServiceHelp: 'Start it, or restart the computer, then print again.',

  notOpened: 'No program on this computer opens this. You can copy the address and open it yourself.',
}
