/*
 * Holds the Russian texts around the service; its type demands each key of the English table.
 */
import type { ServiceStrings } from './en'

/**
 * The line break in `ktFolderDeleteConfirm` must stay: it parts the dialog's title from the rest.
 */
export const RU: ServiceStrings = {
  ktFolders: 'Локальные папки',
  ktFolderNew: 'Новая локальная папка',
  ktFolderDefault: 'Папка по умолчанию',
  ktFolderDelete: 'Удалить папку…',
  ktFolderDeleteConfirm: 'Удалить эту папку?\nФайлы вернутся в папку по умолчанию и не пропадут.',
  ktFolderMoveTo: 'Переместить в папку',
  ktFolderFiles: 'Файлы папки',

  // About
  ktAboutWebApp: 'Веб-приложение',
  ktAboutSupport: 'Поддержка',
  ktAboutSupportPhone: 'Телефон поддержки',
  ktAboutCopyPhone: 'Скопировать номер',
  ktAboutCopied: 'Скопировано',
}
