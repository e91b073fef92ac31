// Who may import whom. The longest matching folder counts; a folder may always import itself and what lies below it.
// Everybody may import `common`, except `runtime`, which knows nothing of the suite.

export const MAY_IMPORT: Record<string, readonly string[]> = {
  common: [],
  'common/service-input': [],
  'common/texts': ['common'],
  runtime: [],
  'runtime/types': ['runtime'],
  'runtime/texts': [],
  // Entered by itself, because the browser starts before the rest of the program is loaded.
  'runtime/begin': ['runtime'],
  'runtime/bridge': ['runtime'],
  // What crosses between pages and the main process: both sides and the `channels.ts` files between them build on it.
  'runtime/channel-table': ['runtime'],

  // Engines: bytes, text and records in, new ones out. No disk, network or clock.
  'main/files/zip': [],
  'main/office-graphics': ['main/files/zip'],
  'main/fonts': ['main/files'],
  'main/fonts/text-metrics': [],
  'main/fonts/page-measuring': [],
  // Entered by itself, because documents need no more of the fonts, and no shaping engine.
  'main/fonts/system': ['main/files', 'main/fonts'],
  'main/hosts/markdown/sources': [],
  'main/docx': ['main/files/zip', 'main/office-graphics'],
  'main/pdf/pdfium': [],
  'main/pdf/png': [],
  // Entered by itself, because it reads a file.
  'main/pdf/installed-pdfium': ['main/pdf/pdfium'],
  'main/pdf/layout': ['main/pdf/pdfium', 'main/pdf/png', 'main/office-graphics'],
  'main/pptx': ['main/files/zip', 'main/office-graphics'],
  'main/pptx/model': ['main/files/zip', 'main/office-graphics'],
  'main/pptx/reader': ['main/pptx/model', 'main/office-graphics'],
  'main/pptx/writer': ['main/pptx/model', 'main/pptx/reader', 'main/office-graphics'],
  'main/pdf/analysis': ['main/files', 'main/pdf/installed-pdfium', 'main/pdf/layout'],
  'main/xlsx/contract': [],
  'main/xlsx/number-format': [],
  'main/xlsx/package': ['main/xlsx/contract', 'main/xlsx/number-format', 'main/office-graphics'],
  'main/xlsx/features': ['main/xlsx/contract', 'main/xlsx/number-format', 'main/xlsx/package', 'main/office-graphics'],

  // Hosts: they answer requests. They do not import each other; `main/suite` hands each what it needs of the others. The editors'
  // hosts see the shell's index, which holds their contract; the shell knows none of them.
  'main/files': [],
  // Entered by itself, because only a document with a password needs it.
  'main/files/office-encryption': ['main/files'],
  'main/web': [],
  'main/xlsx/host': ['main/files', 'main/office-graphics', 'main/xlsx/contract', 'main/xlsx/features', 'main/xlsx/package'],
  'main/hosts': ['runtime', 'main/shell', 'main/files', 'main/office-graphics'],
  'main/service': ['runtime', 'main/files'],
  'main/ai': ['runtime', 'main/files', 'main/web', 'main/docx', 'main/office-graphics'],
  'main/shell': ['runtime', 'main/files'],
  // Entered by itself, because the start of the program does without it.
  'main/shell/printing': ['runtime'],
  'main/projects': ['runtime', 'main/files'],
  'main/shell/window-size': [],
  'main/start': ['runtime', 'main'],
  'main/suite': ['runtime', 'main'],
  helpers: [
    'main/files/zip',
    'main/office-graphics',
    'main/xlsx/contract',
    'main/xlsx/features',
    'main/xlsx/number-format',
    'main/xlsx/package',
  ],

  // Pages: of the main process they see the `channels.ts` files only; a module's page may also call a pure engine.
  bridge: ['runtime/bridge', 'runtime/channel-table'],
  page: ['bridge'],
  modules: ['bridge', 'page/ui', 'page/strings', 'main/docx', 'main/office-graphics', 'main/hosts/markdown/sources'],

  bench: ['runtime', 'main', 'test', 'tools/bundle', 'tools/measure'],
  test: ['runtime', 'main', 'modules', 'tools'],
  tools: ['main', 'test'],
}

/** Tests may also look into other folders of their own feature, and use the fakes in `test/fakes`. */
export const TEST_HELPERS = 'test/fakes'

/** Files that every page and bridge may import wherever they lie: names and types of what crosses a process. */
export const SHARED_FILE = 'channels.ts'
