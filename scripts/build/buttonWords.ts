import type { Plugin } from 'vite'

/**
 * The component library writes a button's new word into the text that held the former one. Where the browser translates
 * the page, that text is no longer in sight, and the button would go on offering the former step. So the word is given to
 * the element around it.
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
