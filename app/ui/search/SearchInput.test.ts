import { freeTag, type TagInputItem } from '@/core/people/recipients.ts'
import { createTree } from '@/core/org/trees.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { Quasar } from 'quasar'
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick, shallowRef, type App } from 'vue'
import { labelSearch, tagSearch, treeSearch } from './searches.ts'
import SearchInput from './SearchInput.vue'

const rooms = ['Room 10', 'Room 101', 'Suite 1'].map((name, at) => ({ ID: at + 1, name }))
let app: App | undefined
afterEach(() => app?.unmount())

function open(settings: object = {}, first: TagInputItem[] = []) {
  const items = shallowRef(first)
  const container = document.body.appendChild(document.createElement('div'))
  app = createApp(() =>
    h(SearchInput, {
      label: 'Place',
      api: labelSearch.get(rooms),
      ...settings,
      modelValue: items.value,
      'onUpdate:modelValue': (next: TagInputItem[]) => (items.value = next),
    }),
  )
  app.use(Quasar).mount(container)
  const input = container.querySelector('input')!
  return {
    items: () => items.value,
    names: () => items.value.map(({ name }) => name),
    text: () => input.value,
    async type(text: string) {
      input.value = text
      input.dispatchEvent(new Event('input', { bubbles: true }))
      await nextTick()
    },
    async press(...keys: (string | KeyboardEventInit)[]) {
      for (const key of keys) {
        const which = typeof key === 'string' ? { key } : key
        input.dispatchEvent(new KeyboardEvent('keydown', { ...which, bubbles: true }))
        await nextTick()
      }
    },
    async leave() {
      input.focus()
      input.blur()
      await vi.waitFor(() => expect(input.value).toBe(''))
    },
  }
}

test('arrow keys wrap around, Enter selects the highlighted item, Backspace removes the last one', async () => {
  const field = open()
  await field.type('room')
  await field.press('ArrowUp', 'Enter')
  expect([field.names(), field.text()]).toEqual([['Room 101'], ''])
  await field.type('1')
  await field.press('ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter')
  expect(field.names()).toEqual(['Room 101', 'Suite 1'])
  await field.press('Backspace')
  expect(field.names()).toEqual(['Room 101'])
})

test('Enter without any results does not submit the form', async () => {
  const field = open()
  await field.type('romm')
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  expect(document.querySelector('input')!.dispatchEvent(enter)).toBe(false)
  expect([field.names(), field.text()]).toEqual([[], 'romm'])
})

test('an item above the maximum replaces the oldest one; Escape selects nothing', async () => {
  const field = open({ max: 1 })
  await field.type('suite')
  await field.press('Enter')
  await field.type('room 10')
  await field.press('Enter')
  expect(field.names()).toEqual(['Room 10'])
  await field.type('suite')
  await field.press('Escape', 'Enter')
  expect([field.names(), field.text()]).toEqual([['Room 10'], ''])
})

test.each([
  ['ends a Japanese word in Safari', { keyCode: 229 }, []],
  ['comes from an Android phone', { keyCode: 13, isComposing: true }, ['Suite 1']],
])('Enter that %s', async (_, how, chosen) => {
  const field = open()
  await field.type('suite')
  await field.press({ key: 'Enter', ...how })
  expect(field.names()).toEqual(chosen)
})

test('leaving the field selects nothing that the user has not selected', async () => {
  const field = open()
  await field.type('suite 1')
  await field.leave()
  expect([field.names(), field.text()]).toEqual([[], ''])
})

test('free text is added by Enter, by a comma and by leaving the field, in its known spelling; Backspace returns the last one for editing', async () => {
  const field = open({ api: tagSearch.get(['breakfast']) }, [freeTag('late')])
  await field.type('break')
  await field.press('Enter')
  await field.type('noise, Breakfast,')
  await field.type('<b>')
  await field.leave()
  expect(field.names()).toEqual(['late', 'break', 'noise', 'breakfast', '<b>'])
  await field.press('Backspace')
  expect(field.text()).toBe('<b>')
})

const node = (ID: number, name: string, children: CategoryTreeNode[] = []): CategoryTreeNode => ({ ID, name, children })
const floors = [node(2, 'Floor 4', [node(3, '409'), node(4, 'Lobby')]), node(5, 'Floor 5', [node(6, 'Lobby')])]
const locations = createTree(() => ({ 1: { ...node(1, 'Hotel', floors), level: 1, quorlID: 1 } }))

test.each([
  ['a place by its full name', '409', [], { ID: 3, name: 'Floor 4 > 409' }],
  ['a place by its name with "Room"', 'Room 409', [], { ID: 3 }],
  ['part of a name as free text', '40', [], freeTag('40')],
  ['the item that was reached with the arrow keys', '40', ['ArrowDown', 'ArrowUp'], { ID: 3 }],
  ['a name that several places have as free text', 'lobby', [], freeTag('lobby')],
  ['free text', 'behind the lift', [], freeTag('behind the lift')],
])('leaving the field selects %s: "%s"', async (_, text, keys, chosen) => {
  const field = open({ api: treeSearch.get(locations, 1), freetext: true })
  await field.type(text)
  await field.press(...keys)
  await field.leave()
  expect(field.items()).toMatchObject([chosen])
})

test('another place replaces the first one, while free text stays', async () => {
  const field = open({ api: treeSearch.get(locations, 1), freetext: true, max: 0 })
  for (const text of ['409', 'behind the lift', 'Floor 5']) {
    await field.type(text)
    await field.leave()
  }
  expect(field.names()).toEqual(['Floor 5', 'behind the lift'])
})
