// Commands as buttons, menu items and a list of their keys.

import { useContext } from 'react'
import { LocaleContext } from '../../../page/strings'
import { Button, IconButton, MenuItem, MenuSwitch, ToolbarButton, ToolbarGroup } from '../../../page/ui'
import { useStore } from '../store'
import type { Command, CommandState } from './commands'

/**
 * Draws a command as a toolbar button, a small icon, a button with words or a menu item. Each gets
 * its words and state from useCommand, which reads the language from the context and subscribes to
 * the command's state, so a control follows the document without being told. A click goes back
 * through command.run, which checks once more that the command works. Of several shortcuts only
 * the first is shown.
 */
export function CommandButton({ command, hasWord }: { command: Command; hasWord?: boolean }) {
  const { words, isOn, isUsable, whyNot } = useCommand(command)
  return (
    <ToolbarButton
      label={words}
      data-tip-detail={whyNot}
      icon={command.icon}
      hasWord={hasWord}
      shortcut={command.shortcuts[0]}
      isPressed={isOn}
      disabled={!isUsable}
      onClick={() => command.run()}
    />
  )
}

/** Outside of toolbars. */
export function CommandIcon({ command }: { command: Command }) {
  // Leaves out whyNot, so this button does not say why it is disabled.
  const { words, isOn, isUsable } = useCommand(command)
  return (
    <IconButton
      size="small"
      icon={command.icon}
      label={words}
      shortcut={command.shortcuts[0]}
      aria-pressed={isOn}
      disabled={!isUsable}
      onClick={() => command.run()}
    />
  )
}

/** The same with its words beside the icon. */
export function CommandWord({ command }: { command: Command }) {
  // Takes no isOn, so a command that is switched on looks the same here as one that is off.
  const { words, isUsable } = useCommand(command)
  return (
    <Button look="quiet" size="small" disabled={!isUsable} onClick={() => command.run()}>
      {command.icon}
      {words}
    </Button>
  )
}

export function HistoryButtons({ undo, redo }: { undo: Command; redo: Command }) {
  // The group bears the words of undo alone, though it holds both buttons.
  return (
    <ToolbarGroup label={useCommand(undo).words}>
      <CommandButton command={undo} />
      <CommandButton command={redo} />
    </ToolbarGroup>
  )
}

export function CommandItem({ command }: { command: Command }) {
  const { words, isOn, isUsable } = useCommand(command)
  const shortcut = command.shortcuts[0]
  // Undefined means that the command is no switch, while false is a switch that is off; a plain
  // truth test would turn the latter into an ordinary item.
  if (isOn !== undefined) {
    return (
      <MenuSwitch isOn={isOn} shortcut={shortcut} isDisabled={!isUsable} onSwitch={() => command.run()}>
        {words}
      </MenuSwitch>
    )
  }
  // The dots tell that a dialog comes first: "Print" with asksMore would read "Print…". Switches
  // above get neither dots nor an icon.
  return (
    <MenuItem icon={command.icon} shortcut={shortcut} isDisabled={!isUsable} onPick={() => command.run()}>
      {command.asksMore ? `${words}…` : words}
    </MenuItem>
  )
}

function useCommand(command: Command): CommandState & { words: string; whyNot: string | undefined } {
  const { lang } = useContext(LocaleContext)
  const state = useStore(command.state, snapshot => snapshot)
  // Words and reason are worked out anew at each drawing, so they follow both the language and the
  // state.
  return { words: command.words(lang), whyNot: command.whyNot(lang), ...state }
}
