/** Shows the name of an icon button as a tooltip. Screen readers announce the same name. */
export function showIconTooltips() {
  window.addEventListener('pointerover', ({ pointerType, target }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element)) return
    const sign = target.closest<HTMLElement>('button, a')
    const name = sign?.getAttribute('aria-label')
    if (name && !/\p{L}/u.test(sign!.textContent)) sign!.title = name
  })
}
