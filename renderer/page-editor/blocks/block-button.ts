import { nameControl } from '../../text-editor'

// Part of a block's frame: the caret stays where it is, and so do chosen cells.
export function blockButton(
  className: string,
  icon: string,
  name: string,
  run: () => void,
): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = className
  button.innerHTML = icon
  nameControl(button, name)
  button.addEventListener('mousedown', event => event.preventDefault())
  button.addEventListener('click', event => {
    event.preventDefault()
    run()
  })
  return button
}
