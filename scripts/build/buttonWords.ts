import type { Plugin } from 'vite'

/**
 * When the label of a QBtn changes, Quasar updates its text node. If the browser has translated the page, that node is
 * no longer visible, so the button would keep its previous label. With this change, Quasar sets the text of the element
 * around it.
 */
export const buttonWords: Plugin = {
  name: 'button-words',
  transform: {
    filter: { id: /\/QBtn\.js$/ },
    handler(code) {
      const changed = code.replace('[props.label]', 'props.label')
      if (changed === code) throw new Error('buttonWords.ts looks for a line that QBtn.js no longer has.')
      return changed
    },
  },
}
