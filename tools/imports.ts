// Who may import whom. The longest matching folder counts; a folder may always import itself and what lies below it.
// Everybody may import `common`, except `runtime`, which knows nothing of the suite.

/** The modules of Node: disk, network, processes, the clock. Engines and pages do without, so that they run anywhere. */
export const SYSTEM = 'node:'

/** What every editor's host may use. */
const HOST = [SYSTEM, 'runtime', 'main/shell', 'main/files', 'main/hosts/shared', 'main/texts']

/** What every editor's page may use. */
const MODULE = ['bridge', 'runtime/page-keys', 'page/ui', 'page/strings', 'modules/editor', 'modules/clipboard', 'modules/assistant']

export const MAY_IMPORT: Record<string, readonly string[]> = {
  common: [],
  'common/service-input': [],
  'common/texts': ['common'],
  runtime: [SYSTEM],
  'runtime/types': ['runtime'],
  'runtime/texts': [],
  // How keys are written in menus, on buttons and by the pages that hear them.
  'runtime/shortcuts': [],
  // What pages say of the keys that are pressed for them.
  'runtime/page-keys': [],
  // Entered by itself, because the browser starts before the rest of the program is loaded.
  'runtime/begin': [SYSTEM, 'runtime'],
  'runtime/bridge': ['runtime'],
  // What crosses between pages and the main process: both sides and the `channels.ts` files between them build on it.
  'runtime/channel-table': ['runtime'],

  // Engines: bytes, text and records in, new ones out.
  // It packs faster with Node's library, where there is one.
  'main/files/zip': [SYSTEM],
  'main/files/compound': [],
  // Entered by itself, because telling such a file takes none of the library that reads them.
  'main/files/compound/signature': [],
  'main/office-graphics': ['main/files/zip'],
  // What is drawn, read, changed and written of a chart, in all three kinds of files.
  'main/charts': ['main/fonts/text-metrics', 'main/files/zip', 'main/office-graphics', 'main/xlsx/number-format'],
  // Entered by itself, because every editor asks for the kinds that there are.
  'main/charts/kinds': [],
  'main/charts/workbook': [
    'main/charts',
    'main/files/zip',
    'main/office-graphics',
    'main/xlsx/calculation',
    'main/xlsx/number-format',
    'main/xlsx/package',
  ],
  'main/fonts/text-metrics': [],
  'main/fonts/page-measuring': [],
  // What the preview shows, and what the host looks for in it.
  'main/hosts/markdown/language': [],
  'main/hosts/markdown/sources': ['main/hosts/markdown/language'],
  'main/docx': ['main/charts', 'main/files/zip', 'main/office-graphics'],
  'main/pptx': [],
  'main/pptx/model': ['main/charts', 'main/files/zip', 'main/office-graphics'],
  'main/pptx/reader': ['main/charts', 'main/pptx/model', 'main/office-graphics'],
  'main/pptx/writer': ['main/charts', 'main/files/zip', 'main/pptx/model', 'main/pptx/reader', 'main/office-graphics'],
  'main/pptx/edit': ['main/charts', 'main/pptx/model', 'main/pptx/reader', 'main/pptx/writer', 'main/office-graphics'],
  // Entered by itself, because pages word with it what the user does in their pixels.
  'main/pptx/edit/page-script': ['main/pptx/model', 'main/pptx/edit', 'main/office-graphics'],
  // Entered by itself, because shapes on sheets have the same outlines.
  'main/slides/render/geometry': ['main/pptx/model', 'main/office-graphics'],
  // Slides as SVG, for pages, paper and exports.
  'main/slides/painting': ['main/charts', 'main/office-graphics'],
  'main/slides/render': ['main/charts', 'main/pptx', 'main/fonts/text-metrics', 'main/office-graphics', 'main/slides/texts'],
  'main/pdf/pdfium': [],
  'main/pdf/png': [SYSTEM],
  'main/pdf/ocr': ['main/pdf/layout/measures'],
  // Entered by itself, because the page that changes PDF files tells items with it too.
  'main/pdf/labels': ['main/pdf/layout/measures'],
  'main/pdf/layout': ['main/pdf/labels', 'main/pdf/ocr', 'main/pdf/pdfium', 'main/pdf/png', 'main/office-graphics'],
  // Entered by itself, because edits of pages measure with it too.
  'main/pdf/layout/measures': [],
  // Entered by itself, because whoever opens a file needs nothing else of what edits them.
  'main/pdf/saved-fills': [],
  'main/pdf/edit': [
    'main/office-graphics',
    'main/pdf/saved-fills',
    'main/pdf/pdfium',
    'main/pdf/png',
    'main/pdf/layout/measures',
    'main/fonts/embedding',
  ],
  'main/pdf/rebuild': ['main/pdf/layout'],
  'main/pdf/to-docx': ['main/pdf/labels', 'main/pdf/layout', 'main/pdf/rebuild', 'main/docx', 'main/files/zip', 'main/office-graphics'],
  'main/pdf/to-pptx': ['main/pdf/labels', 'main/pdf/layout', 'main/pdf/rebuild', 'main/pptx', 'main/office-graphics'],
  'main/pdf/to-xlsx': [
    'main/pdf/layout',
    'main/pdf/rebuild',
    'main/xlsx/contract',
    'main/xlsx/package',
    'main/files/zip',
    'main/office-graphics',
  ],
  'main/xlsx/contract': ['main/charts/kinds'],
  // What the helper reads out of a workbook, and pages out of the clipboard.
  'main/xlsx/chart-info': ['main/charts', 'main/xlsx/contract'],
  'main/xlsx/number-format': [],
  'main/xlsx/old-workbooks': [],
  'main/xlsx/package': ['main/xlsx/contract', 'main/xlsx/number-format', 'main/office-graphics'],
  'main/xlsx/calculation': ['main/xlsx/contract', 'main/xlsx/number-format', 'main/xlsx/package'],
  'main/xlsx/csv': ['main/xlsx/contract', 'main/xlsx/number-format', 'main/xlsx/package', 'main/files/zip'],
  'main/xlsx/features': ['main/charts', 'main/xlsx/contract', 'main/xlsx/number-format', 'main/xlsx/package', 'main/office-graphics'],
  // Entered by themselves, because pages follow the same rules for names and compute pivot tables.
  'main/xlsx/features/names': ['main/xlsx/contract', 'main/xlsx/package', 'main/office-graphics'],
  'main/xlsx/features/pivots': ['main/xlsx/contract', 'main/xlsx/features', 'main/xlsx/package', 'main/office-graphics'],

  // What reads fonts and PDF files for the engines.
  'main/fonts': [SYSTEM, 'main/files'],
  // Entered by itself, because documents need no more of the fonts, and no shaping engine.
  'main/fonts/system': [SYSTEM, 'main/files', 'main/fonts'],
  // Entered by themselves, because edits of PDF pages need no more of the fonts.
  'main/fonts/embedding': ['main/fonts'],
  'main/fonts/edit-fonts': ['main/fonts', 'main/fonts/embedding', 'main/fonts/system'],
  'main/pdf/installed-pdfium': [SYSTEM, 'main/fonts/edit-fonts', 'main/fonts/system', 'main/pdf/pdfium'],
  'main/pdf/installed-pdf-tools': [
    SYSTEM,
    'main/fonts/edit-fonts',
    'main/fonts/embedding',
    'main/fonts/system',
    'main/pdf/edit',
    'main/pdf/installed-pdfium',
  ],
  'main/pdf/drawn-pages': ['main/files', 'main/pdf/installed-pdfium', 'main/pdf/layout'],
  'main/pdf/recognition': [SYSTEM, 'main/files', 'main/office-graphics', 'main/pdf/ocr'],
  'main/pdf/convert': [
    SYSTEM,
    'main/files',
    'main/fonts/system',
    'main/pdf/installed-pdfium',
    'main/pdf/layout',
    'main/pdf/ocr',
    'main/pdf/recognition',
    'main/pdf/to-docx',
    'main/pdf/to-pptx',
    'main/pdf/to-xlsx',
  ],

  // What the main process says, in every language.
  'main/texts': ['runtime/texts'],

  // Hosts: they answer requests. They do not import each other; `main/suite` hands each what it needs of the others. The editors'
  // hosts see the shell's index, which holds their contract; the shell knows none of them.
  'main/files': [SYSTEM],
  // Entered by itself, because the browser starts before the rest is loaded.
  'main/files/settings': ['main/files'],
  // Entered by itself, because only a document with a password needs it.
  'main/files/office-encryption': [SYSTEM, 'main/files'],
  'main/web': [SYSTEM],
  'main/update': [SYSTEM, 'runtime', 'main/files', 'main/shell', 'main/texts', 'main/web'],
  'main/usage': [SYSTEM, 'runtime', 'main/files'],
  'main/hosts/shared': [...HOST, 'main/office-graphics', 'main/pdf/edit', 'main/pdf/installed-pdfium'],
  'main/hosts/docs': [...HOST, 'main/docx', 'main/office-graphics'],
  'main/hosts/markdown': [...HOST, 'main/office-graphics'],
  'main/hosts/sheets': [...HOST, 'main/office-graphics', 'main/xlsx/contract', 'main/xlsx/csv', 'main/xlsx/features', 'main/xlsx/package'],
  // Runs in a thread of its own; only what the index names is for the host.
  'main/slides/deck': [
    SYSTEM,
    'main/files',
    'main/fonts',
    'main/fonts/system',
    'main/office-graphics',
    'main/pptx',
    'main/slides/texts',
    'main/slides/render',
    'main/slides/painting',
  ],
  'main/slides/texts': ['main/texts'],
  'main/hosts/slides': [
    ...HOST,
    'main/fonts',
    'main/office-graphics',
    'main/pdf/drawn-pages',
    // Types only: the engine itself runs in the deck's thread.
    'main/pptx',
    'main/slides/deck',
    'main/slides/texts',
  ],
  'main/hosts/pdf': [
    ...HOST,
    'main/pdf/pdfium',
    'main/pdf/installed-pdfium',
    'main/pdf/installed-pdf-tools',
    'main/pdf/drawn-pages',
    'main/pdf/edit',
    'main/pdf/saved-fills',
    'main/pdf/convert',
    'main/pdf/ocr',
    'main/pdf/recognition',
  ],
  'main/service': [SYSTEM, 'runtime', 'main/files', 'main/web'],
  // Types only: what the service tells of, as pages get it.
  'main/service/records': ['common/service-input'],
  'main/ai': [
    SYSTEM,
    'runtime',
    'main/files',
    'main/web',
    'main/docx',
    'main/office-graphics',
    'main/pdf/installed-pdfium',
    'main/pdf/layout',
    'main/pdf/ocr',
    'main/pdf/pdfium',
    'main/pdf/recognition',
    'main/texts',
    'main/xlsx/number-format',
    'main/xlsx/old-workbooks',
  ],
  'main/shell': [SYSTEM, 'runtime', 'main/files', 'main/texts'],
  // Entered by itself, because the start of the program does without it.
  'main/shell/printing': ['runtime'],
  'main/projects': [SYSTEM, 'runtime', 'main/files'],
  'main/start': [SYSTEM, 'runtime', 'main'],
  'main/suite': [SYSTEM, 'runtime', 'main'],
  helpers: [
    SYSTEM,
    'main/charts',
    'main/files/compound',
    'main/files/zip',
    'main/office-graphics',
    'main/xlsx/calculation',
    'main/xlsx/chart-info',
    'main/xlsx/contract',
    'main/xlsx/features',
    'main/xlsx/number-format',
    'main/xlsx/old-workbooks',
    'main/xlsx/package',
  ],

  // Pages: of the main process they see the `channels.ts` files only; a module's page may also call a pure engine.
  bridge: ['runtime/bridge', 'runtime/channel-table'],
  page: ['bridge', 'runtime/page-keys', 'runtime/shortcuts', 'main/service/records'],
  // What the pages of all editors are made of.
  'modules/editor': [
    'bridge',
    'runtime/shortcuts',
    'runtime/page-keys',
    'page/ui',
    'page/strings',
    'main/charts/edit',
    'main/charts/kinds',
    'main/office-graphics',
    'main/slides/render/geometry',
  ],
  'modules/clipboard': ['page/strings', 'modules/editor', 'main/office-graphics'],
  'modules/assistant': [
    'bridge',
    'page/ui',
    'page/strings',
    'modules/editor',
    'modules/clipboard',
    'main/office-graphics',
    'main/service/records',
  ],
  'modules/docs': [
    ...MODULE,
    'main/charts',
    'main/docx',
    'main/office-graphics',
    'main/service/records',
    'main/slides/render/geometry',
    'main/slides/painting',
  ],
  'modules/markdown': [...MODULE, 'main/docx', 'main/office-graphics', 'main/hosts/markdown/language', 'main/hosts/markdown/sources'],
  'modules/pdf': [...MODULE, 'main/pdf/labels', 'main/pdf/pdfium', 'main/service/records'],
  'modules/sheets': [
    ...MODULE,
    'main/charts',
    'main/office-graphics',
    'main/xlsx/chart-info',
    'main/xlsx/contract',
    'main/xlsx/features/names',
    'main/xlsx/features/pivots',
    'main/xlsx/number-format',
    'main/xlsx/package',
  ],
  'modules/slides': [
    ...MODULE,
    'main/charts/edit',
    'main/charts/kinds',
    'main/charts/parts',
    'main/fonts/page-measuring',
    'main/office-graphics',
    'main/pptx/edit/page-script',
    'main/slides/painting',
    'main/slides/render/geometry',
  ],

  bench: [SYSTEM, 'runtime', 'main', 'test', 'tools/bundle', 'tools/measure', 'tools/readers'],
  test: [SYSTEM, 'runtime', 'main', 'modules', 'tools'],
  tools: [SYSTEM, 'helpers/workbook', 'main', 'modules/pdf/engine', 'modules/pdf/marking', 'test'],
}

/** Rooms inside the large pages, from the ground up: each builds on those before it, and knows nothing of the later ones. */
export const ROOMS: Record<string, readonly string[]> = {
  'modules/docs': [
    'strings',
    'records',
    'engine',
    'look',
    'model',
    'layout',
    'editing',
    'proofread',
    'desk',
    'popovers',
    'review',
    'templates',
    'format',
    'assistant',
    'view',
  ],
  'modules/pdf': [
    'strings',
    'engine',
    'reading',
    'content',
    'marking',
    'desk',
    'drawings',
    'marks',
    'signing',
    'in-place',
    'comments',
    'selection',
    'commands',
    'column',
    'pages',
    'assistant',
    'view',
  ],
  'modules/sheets': [
    'strings',
    'model',
    'book',
    'formula',
    'editor',
    'grid',
    'selection',
    'entry',
    'editing',
    'saving',
    'desk',
    'features',
    'assistant',
    'view',
  ],
  'modules/slides': [
    'strings',
    'deck',
    'ink',
    'text',
    'desk',
    'shown',
    'editing',
    'canvas',
    'show',
    'commands',
    'panel',
    'assistant',
    'view',
  ],
}

/** Tests may also look into other folders of their own feature, and use the fakes in `test/fakes`. */
export const TEST_HELPERS = 'test/fakes'

/** Files that every page and bridge may import wherever they lie: names and types of what crosses a process. */
export const SHARED_FILE = 'channels.ts'
