// A picture as large as the window allows, until a click or Escape.
export function openImageLightbox(src: string): void {
  const dialog = document.createElement('dialog')
  dialog.className = 'note-img-lightbox'
  const image = document.createElement('img')
  image.src = src
  image.alt = ''
  dialog.append(image)
  dialog.addEventListener('click', () => dialog.close())
  dialog.addEventListener('keydown', event => {
    // Escape would also close what lies below.
    event.stopPropagation()
    if (event.key !== 'Escape') return
    event.preventDefault()
    dialog.close()
  })
  // A button at the side of the mouse would lead to another page behind it.
  dialog.addEventListener('auxclick', event => {
    event.preventDefault()
    event.stopPropagation()
  })
  dialog.addEventListener('close', () => dialog.remove())
  document.body.append(dialog)
  dialog.showModal()
}
