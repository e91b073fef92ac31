// Asks for the name of a new folder and creates it.

import type { CreatedFolder } from '../folder-listing'
import { ask } from './document'
import { element } from './elements'
import { ownTexts } from './language'
import { button, createModal, field } from './modal'

/** Answers the path of the folder; nothing when the user changes his mind. */
export function askForNewFolder(parent: string): Promise<string | undefined> {
  return new Promise(resolve => {
    const texts = ownTexts()
    // Cancel and dismissal call it without a path, which answers undefined. The promise resolves
    // only after `close` has given the keyboard back, so what the caller focuses next is not
    // undone by that.
    const finish = (path?: string): void => {
      void modal.close().then(() => resolve(path))
    }
    const modal = createModal({ title: texts.newFolder, className: 'small-dialog', dismiss: finish })
    const name = element('input', { type: 'text', className: 'input', dir: 'auto', maxLength: 255, spellcheck: false })
    const complaint = element('p', { className: 'complaint', role: 'alert' })
    const create = async (): Promise<void> => {
      // Spaces alone count as empty: nothing is asked, and the dialog stays open.
      if (name.value.trim() === '') return name.focus()
      const made = (await ask('files.createFolder', parent, name.value.trim())) as CreatedFolder
      // A failure is itself the key of the text to show. The dialog then stays open with the name
      // selected, so that typing replaces it.
      if ('path' in made) return finish(made.path)
      complaint.textContent = texts[made.failure]
      name.select()
    }
    name.addEventListener('keydown', event => event.key === 'Enter' && void create())
    modal.box.append(
      element('div', { className: 'fields' }, field(texts.name, name)),
      complaint,
      element(
        'div',
        { className: 'dialog-actions' },
        button(texts.cancel, 'plain', finish),
        button(texts.create, 'primary', () => void create()),
      ),
    )
    modal.show(name)
  })
}
