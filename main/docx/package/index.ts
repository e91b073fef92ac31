export { assertZipWithinLimits, loadDocxZip } from './open'
export { DocxPackageError } from './errors'
export { contentTypesOf, imagePartMime, type ContentTypes } from './content-types'
export { parseRels, partPathOf, relsPathOf, resolveMainDocumentPath } from './relationships'
