import './tokens.css'
import './base.css'

export { Button, IconButton, type ButtonProps, type IconButtonProps } from './Button'
export { TextField, TextArea, Checkbox, type CheckboxProps } from './fields'
export { Dropdown, type DropdownOption, type DropdownProps } from './Dropdown'
export { TabList, type TabListProps } from './TabList'
export {
  Menu,
  MenuButton,
  MenuItem,
  MenuChoice,
  MenuSwitch,
  MenuLine,
  Submenu,
  type MenuProps,
  type MenuItemProps,
  type MenuChoiceProps,
} from './Menu'
export { Popover, PopoverButton, type PopoverProps } from './Popover'
export { Dialog, ConfirmDialog, FormDialog } from './Dialog'
export { MessageBox, showMessage } from './MessageBox'
export { Toolbar, ToolbarButton, ToolbarGroup, ToolbarLine, ToolbarRoom } from './Toolbar'
export { applyTheme } from './theme'
export { Spinner } from './Spinner'
export { FileBadge, KindIcon } from './FileBadge'
export { installScreenTips } from './screen-tips'
export { installPopoverDismiss, useDismissablePopover } from './popover-dismissal'
