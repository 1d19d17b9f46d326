import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import RichText from './RichText.vue'

const paints = vi.hoisted((): (() => void)[] => [])
vi.mock('@/core/afterPaint.ts', () => ({ afterPaint: () => new Promise<void>(done => paints.push(done)) }))
vi.mock('vue-router', async original => ({ ...(await original<object>()), useRoute: () => ({ hash: '' }) }))
// Skip sanitizing, which needs a real browser: the test environment would lose text.
vi.mock('./sanitize.ts', async original => ({
  ...(await original<object>()),
  sanitize(body: HTMLElement) {
    const content = document.createDocumentFragment()
    content.append(...body.childNodes)
    return content
  },
}))
afterEach(() => void paints.splice(0))

async function paint() {
  for (const done of paints.splice(0)) done()
  await nextTick()
}

/** Returns a text with a chunk for each letter. */
const textOf = (letters: string) =>
  [...letters].map(letter => `<section>${letter}${'<i></i>'.repeat(150)}</section>`).join('')

function open(letters: string) {
  const text = ref(textOf(letters))
  const container = document.createElement('div')
  const app = createApp(() => h(RichText, { text: text.value }))
  app.mount(container)
  return { app, text, sections: () => [...container.querySelectorAll('section')] }
}
const lettersOf = (sections: HTMLElement[]) => sections.map(section => section.textContent).join('')

test.each([
  // [text, paints until it changes, next text, letters visible at once, letters whose elements stay]
  ['abcd', 0, 'abcx', 'a', 'a'],
  ['abcd', 1, 'abxd', 'ab', 'ab'],
  ['abcd', 3, 'abcde', 'abcd', 'abcd'],
  ['abcd', 3, 'abxd', 'abcd', 'ab'],
  ['abcd', 3, 'xbcd', 'xbcd', ''],
  ['abcd', 1, 'xbcd', 'xbcd', ''],
  ['abcd', 3, 'a', 'a', 'a'],
])(
  '"%s" changes after %i paints to "%s": "%s" is visible at once, "%s" stays',
  async (first, count, next, visible, kept) => {
    const { text, sections } = open(first)
    for (let i = 0; i < count; i++) await paint()
    const previousSections = sections()
    text.value = textOf(next)
    await nextTick()
    expect(lettersOf(sections())).toBe(visible)

    while (paints.length) await paint()
    expect(lettersOf(sections())).toBe(next)
    expect(lettersOf(sections().filter(section => previousSections.includes(section)))).toBe(kept)
  },
)

test('leaving the page ends the rendering', async () => {
  const { app } = open('abcd')
  app.unmount()
  await paint()
  expect(paints).toEqual([])
})

test('a text that changes while it is being mounted is rendered', async () => {
  const isOpen = ref(false)
  const text = ref('old')
  const Sibling = () => void (text.value = 'new')
  const container = document.createElement('div')
  createApp(() => (isOpen.value ? [h(RichText, { text: text.value }), h(Sibling)] : undefined)).mount(container)
  isOpen.value = true
  await nextTick()
  expect(container.textContent).toBe('new')
})
