/** Shows the name of an icon button as a tooltip. Screen readers announce the same name. */
export function showIconTooltips() {
  window.addEventListener('pointerover', ({ pointerType, target }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element)) return
    const control = target.closest<HTMLElement>('button, a')
    const name = control?.getAttribute('aria-label')
    if (!control || !name) return
    const hasVisibleText = /\p{L}/u.test(control.textContent)
    if (!hasVisibleText) control.title = name
  })
}
