import { ajax } from '@/core/requests/ajax.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { draftFiles, localDrafts, type LocalDraft } from './localDrafts.ts'
import type { Draft } from './useDraft.ts'
import { useLocalDraft } from './useLocalDraft.ts'

const content = (text: string) => ({ values: { text } }) as unknown as LocalDraft['content'] & object
const textOf = (draft: LocalDraft) => (draft.content?.values as { text: string }).text
const photo = () => new File(['drip'], 'tap.jpg')
const storedDraft = (key: string, more: Partial<LocalDraft> = {}): LocalDraft => {
  const draft = { key, address: '/', word: 'TASK', title: key, quorlID: 1, time: 1, draftKey: key }
  return { ...draft, content: { ...content(key), files: [] }, ...more }
}

function openForm(text = '') {
  const form = { text, files: [] as File[] }
  const scope = effectScope()
  const localDraft = scope.run(() =>
    useLocalDraft({
      draft: { known: shallowRef({ draftKey: 'new' }), isComplete: () => false } as unknown as Draft,
      hasContent: () => form.text !== '',
      about: () => ({ word: 'TASK', title: form.text, quorlID: 1 }),
      content: () => content(form.text),
      files: () => form.files,
    }),
  )!
  onTestFinished(() => scope.stop())
  return { form, localDraft }
}

beforeEach(() => {
  ajax.setUID(7)
  localDrafts.all.forEach(({ key }) => localDrafts.forget(key))
  // Storing a photo takes seconds, and fails.
  vi.useFakeTimers()
  vi.stubGlobal('indexedDB', { open: () => ({}) })
})

const sent = { path: 'tasks2/edit', body: {} }
type LocalDraftOfForm = ReturnType<typeof useLocalDraft>
test.each<[what: string, act: (draft: LocalDraftOfForm) => unknown, state: Partial<LocalDraft> | undefined]>([
  ['was not changed', () => {}, undefined],
  ['is waiting for an upload', draft => draft.store({ isToSend: true }), { isToSend: true }],
  ['is being sent', draft => draft.store({ sent }), { sent }],
])('stores a form without input only if it %s', async (_, act, state) => {
  const { localDraft } = openForm()
  await act(localDraft)
  await localDraft.store()
  const stored = localDrafts.find(localDraft.key)
  expect(stored && { isToSend: stored.isToSend, sent: stored.sent }).toEqual(state)
})

test.each([
  ['in the open form', false],
  ['after the form was left', true],
])('a draft that could not be sent is no longer being sent: %s', async (_, isToSend) => {
  const { localDraft } = openForm('Tap drips')
  await localDraft.store({ sent })
  localDraft.sendingFailed(isToSend)
  await localDraft.store()
  expect(localDrafts.find(localDraft.key)).toMatchObject({ isToSend })
  expect(localDrafts.find(localDraft.key)).not.toHaveProperty('sent')
})

test('a photo is still on the device if the user clears the text and types again', async () => {
  const { form, localDraft } = openForm()
  form.files = [photo()]
  for (const text of ['Tap', '', 'Tap drips']) {
    form.text = text
    void localDraft.store()
    await vi.runAllTimersAsync()
  }
  const { files } = localDrafts.find(localDraft.key)!.content!
  const storedPhoto = draftFiles.get(files[0]!)
  await vi.runAllTimersAsync()
  expect(await storedPhoto).toBe(form.files[0])
})

test("continuing a draft while a photo is being stored doesn't overwrite that draft", async () => {
  localDrafts.put(storedDraft('Lamp is broken'))
  const { form, localDraft } = openForm('Tap drips')
  form.files = [photo()]
  void localDraft.resume(localDrafts.all[0]!, async () => {
    await new Promise(done => setTimeout(done, 100))
    Object.assign(form, { text: 'Lamp is broken', files: [] })
  })
  // The tap also stores the form.
  document.dispatchEvent(new Event('click'))
  await vi.runAllTimersAsync()
  expect(localDrafts.all.map(textOf).sort()).toEqual(['Lamp is broken', 'Tap drips'])
})

test('if a draft fails to load, the form is stored as before', async () => {
  localDrafts.put(storedDraft('Lamp is broken'))
  const { localDraft } = openForm('Tap drips')
  await localDraft.store({ isToSend: true })
  const { key } = localDraft
  await expect(localDraft.resume(localDrafts.all[0]!, () => Promise.reject(new Error('offline')))).rejects.toThrow()
  await localDraft.store()
  expect(localDrafts.find(key)).toMatchObject({ title: 'Tap drips', isToSend: true })
})

test('the tap that discards a form does not store it again', async () => {
  const { localDraft } = openForm('Tap drips')
  document.dispatchEvent(new Event('click'))
  localDraft.end()
  await vi.runAllTimersAsync()
  expect(localDrafts.all).toEqual([])
})
