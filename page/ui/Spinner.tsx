// The sign that something is on its way; what it stands for is told in words beside it.

import './spinner.css'

export function Spinner() {
  return <span className="ui-spinner" aria-hidden />
}
