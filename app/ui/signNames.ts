/** What a sign without words is for shows when the mouse rests on it; who hears the app is told the same. */
export function nameSigns() {
  window.addEventListener('pointerover', ({ pointerType, target }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element)) return
    const sign = target.closest<HTMLElement>('button, a')
    const name = sign?.getAttribute('aria-label')
    if (name && !/\p{L}/u.test(sign!.textContent)) sign!.title = name
  })
}
