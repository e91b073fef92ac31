export { DocPasswords, currentDocPasswordIntentRevision, type DocPasswordSnapshot } from './doc-passwords'
export { DocxDecryptError, MAX_PASSWORD_LENGTH, decryptDocx, encryptDocx, isEncryptedDocx } from './docx-encryption'
