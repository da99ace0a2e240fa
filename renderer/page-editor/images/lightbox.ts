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
  dialog.addEventListener('close', () => dialog.remove())
  document.body.append(dialog)
  dialog.showModal()
}
