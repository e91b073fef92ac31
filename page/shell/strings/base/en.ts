// The shell page's own texts. English defines the keys: a key that another language lacks does not compile.

import type { Translation } from '../../../../common'

export const WORDS = {
  // Sidebar, list headings, columns
  navRecent: 'Recent',
  navStarred: 'Starred',
  secQuickStart: 'Quick start',
  colLocation: 'Location',
  cloudSortRecent: 'Recent',
  cloudSortOldest: 'Oldest',

  // Cards for new documents (the names of the editors, the same in every language), greeting, drop overlay
  newDoc: 'Docs',
  newSheet: 'Sheets',
  newSlide: 'Slides',
  newMarkdown: 'Markdown',
  newPdf: 'PDF',
  withAi: 'AI',
  openLocal: 'Open Local File',
  dropToOpenTitle: 'Drop to open',
  // The page ends the greeting's sentence and puts one of the questions after it.
  greetMorning: 'Good morning',
  greetAfternoon: 'Good afternoon',
  greetEvening: 'Good evening',
  greetAsk1: 'What would you like to create today?',
  greetAsk2: 'Ready to get started?',
  greetAsk3: 'What are you working on?',
  greetAsk4: 'Where shall we begin today?',
  greetAsk5: 'Feeling creative?',
  greetAsk6: "What's next on your mind?",

  // Type filters
  filterAll: 'All',
  filterDocs: 'Docs',
  filterSheets: 'Sheets',
  filterSlides: 'Slides',
  filterPdf: 'PDF',
  filterMd: 'Markdown',
  filterAria: 'Filter by type',

  // File list
  fileCount: '{n} files',
  fileCountOne: '{n} file',
  selectedCount: '{n} selected',
  selectFile: 'Select {name}',
  deleteFiles: 'Delete files',
  star: 'Star',
  unstar: 'Unstar',
  moreActions: 'More actions',
  revealInFolder: 'Reveal in folder',
  copyPath: 'Copy path',
  renameFailed: 'Rename failed',
  emptyStarred: 'No starred files — hover a row and click the star.',
  emptyRecent: 'No recent files — create or open a file to get started.',
  emptyFiltered: 'No files of this type.',

  // Question before files go to the trash
  deleteModalTitle: 'Delete Files',
  deleteConfirmOne: 'Move "{name}" to the Trash?',
  deleteConfirmMany: 'Move these {n} files to the Trash?',
  deleteMoreCount: '… {n} in total',

  // Local projects
  ktFolders: 'Local folders',
  ktFolderNew: 'New local folder',
  ktFolderDefault: 'Default folder',
  ktFolderDelete: 'Delete folder…',
  ktFolderDeleteConfirm: "Delete this folder?\nIts files will return to the Default folder and won't be lost.",
  ktFolderMoveTo: 'Move to folder',
  ktFolderFiles: 'Folder files',
  projectName: 'Project name',
  projMoreActions: 'More actions for {name}',
  projEmptyHint: 'Create a file, or right-click a recent file and choose "{command}".',

  // Settings
  settings: 'Settings',
  setSecAccount: 'Account',
  setSecAiModel: 'AI Model',
  setSecGeneral: 'General',
  setSecAbout: 'About',
  setEmail: 'Email',
  setNotLoggedIn: 'Not signed in',
  waitingShort: 'Waiting…',
  setAiProvider: 'Provider',
  setAiKey: 'API key',
  setAiModelName: 'Model',
  setAiTest: 'Test',
  setAiTesting: 'Testing…',
  setAiTestOk: 'The assistant answers.',
  language: 'Language',
  theme: 'Theme',
  themeSystem: 'Follow System',
  themeLight: 'Light',
  themeDark: 'Dark',
  saveLocation: 'Save Location',
  setAnalytics: 'Send anonymous usage statistics',
  setAnalyticsDesc:
    'Enabled by default and can be turned off anytime in Settings → General. Uses Google Analytics 4; Google receives your public IP address and transport metadata, but document contents and file names are never collected.',
  versionLabel: 'Version',
  updateChannel: 'Update Channel',
  channelStable: 'Stable',
  channelBeta: 'Beta',
  ktAboutWebApp: 'Web app',
  ktAboutSupport: 'Support',
  ktAboutSupportPhone: 'Support phone',
  ktAboutCopyPhone: 'Copy the number',

  // How new documents look
  ktDocDefaultsDesc: 'The typography and page of a new blank document. An empty field follows the {service} style shown in it.',
  ktDocFont: 'Font family',
  ktDocFontSize: 'Font size (pt)',
  ktDocLineSpacing: 'Line spacing (lines)',
  ktDocLineHeight: 'Line height (pt)',
  ktDocSpaceBefore: 'Spacing before (pt)',
  ktDocSpaceAfter: 'Spacing after (pt)',
  ktDocLeftIndent: 'Left indent (cm)',
  ktDocFirstLine: 'First line indent (cm)',
  ktDocAlignLeft: 'Left',
  ktDocAlignJustify: 'Justified',
  ktDocAlignCenter: 'Center',
  ktDocAlignRight: 'Right',
  ktDocMargins: 'Page margins (cm)',
  ktDocMarginTop: 'Top',
  ktDocMarginBottom: 'Bottom',
  ktDocMarginLeft: 'Left',
  ktDocMarginRight: 'Right',
  ktDocResetBrand: 'Reset to {service} style',
  ktDocInherit: 'Default ({value})',
  ktDocErrNumber: 'Enter a number.',
  ktDocErrHanging: 'A hanging first line needs a left indent at least as deep, or the first line starts in the margin.',
  ktDocErrMarginsVertical: 'The top and bottom margins leave less than {min} cm of text on an A4 page.',
  ktDocErrMarginsHorizontal: 'The left and right margins leave less than {min} cm of text on an A4 page.',
  ktDocErrFontLong: 'A font name is at most {max} characters; Word does not accept a longer one.',
  ktDocErrFontChars: 'A font name cannot contain quotation marks or control characters.',
  ktDocSaveFailed: 'The settings could not be saved.',

  // Days in file lists; the page puts the time after "Today"
  today: 'Today',
  yesterday: 'Yesterday',

  // Tab bar
  newTab: 'New tab',
  tabList: 'All tabs',

  // Welcome screens
  onbTitle1: 'Welcome to {brand}',
  onbSkip: 'Skip',
  onbNext: 'Next',
  onbStart: 'Get started',
  onbStepAria: 'Page {n} of {total}',

  // A screen that failed; the request for a star
  ktScreenFailed: 'This page could not be shown.',
  starPromptTitle: 'Enjoying {brand}?',
  starPromptTitleN: "You've opened {n} documents with {brand}",
  starPromptBody: 'If {brand} helps you, a star on its source repository helps others find it.',
  starPromptGo: 'Star on GitHub',
  starPromptDone: 'Already starred',
  starPromptLater: 'Maybe later',
}

export type BaseStrings = Translation<typeof WORDS>
