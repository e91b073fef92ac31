// `npm run verify [name ...]`: programs of others read what the engines write. Every file in tools/verify is one check.

import { arePackagesInstalled, buildIfStale, installPackages, installSystemPackages, isOnPath, run } from './prepare.mjs'

const READERS = [
  // The packages "-nogui" lack the windows of comments, and end when they open a document that has some.
  'libreoffice-writer',
  'libreoffice-calc',
  'libreoffice-impress',
  'python3-uno',
  'libxml2-utils',
  'poppler-utils',
  'qpdf',
  // As wide as the fonts that most documents name, so that every program breaks their lines alike.
  'fonts-crosextra-caladea',
  'fonts-crosextra-carlito',
  'fonts-liberation',
]

installPackages()
if (!installSystemPackages(READERS, hasReaders)) {
  console.error(`The checks need other programs to read with: install ${READERS.join(', ')} and start again.`)
  process.exit(1)
}
// Some start the program.
buildIfStale()
run('npx', ['tsx', 'tools/run-checks.ts', ...process.argv.slice(2)])

function hasReaders() {
  if (isOnPath('dpkg-query')) return arePackagesInstalled(READERS)
  return ['soffice', 'xmllint', 'pdftoppm', 'qpdf'].every(isOnPath)
}
