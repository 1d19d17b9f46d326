import { failed } from '@/core/requests/fixture.ts'
import { createApp, watch } from 'vue'
import { expect, test, vi } from 'vitest'
import { needsWholeNumber } from './formFields.ts'
import { fieldErrorFrom, validateValue } from './useFieldErrors.ts'
import { useForm } from './useForm.ts'

/** Runs `setup` in a component, since `useForm()` can only be called there. */
function inComponent<T>(setup: () => T): T {
  let result!: T
  createApp({ setup: () => ((result = setup()), () => null) }).mount(document.createElement('div'))
  return result
}

const newForm = () =>
  inComponent(() =>
    useForm({ title: '', cost: null as number | null, agreed: false }, values => [
      { name: 'title', type: 'text', label: 'Title', required: true, reasons: { TOO_LONG: 'This is too long.' } },
      { section: 'More', fields: [{ name: 'cost', type: 'number', label: 'Cost' }] },
      Boolean(values.cost) && { name: 'agreed', type: 'flag', label: 'Agreed', required: true },
    ]),
  )

test('loaded data never overwrites typed values, and only typed values count as unsaved', () => {
  const form = newForm()
  form.fill({ title: 'From the template', cost: 3 })
  expect(form.changed).toBe(false)
  form.values.title = 'Typed'
  form.fill({ title: 'Fresh', cost: 4 })
  expect({ ...form.values }).toMatchObject({ title: 'Typed', cost: 4 })
  expect(form.changed).toBe(true)
  form.markSaved()
  expect(form.changed).toBe(false)
})

test('restored input is not overwritten by values that depend on it, and sending waits for pending data', async () => {
  const form = newForm()
  let isLoaded = false
  const fields = () => new Promise<void>(done => setTimeout(done)).then(() => void (isLoaded = true))
  watch(
    () => form.values.title,
    () => {
      form.fill({ cost: 40, agreed: true })
      void form.addPending(fields())
    },
  )
  form.fill({ cost: 3 })
  await form.restore({ title: 'Tap', cost: 3 })
  expect({ ...form.values }).toEqual({ title: 'Tap', cost: 3, agreed: true })
  await form.whenFilled()
  expect(isLoaded).toBe(true)
})

test('shows errors from the first attempt to save, also in fields that appear later', async () => {
  const form = newForm()
  expect(form.errors.value).toEqual({})
  expect(await form.submit(() => Promise.reject('must not be sent'))).toBeUndefined()
  expect(Object.keys(form.errors.value)).toEqual(['title'])
  Object.assign(form.values, { title: 'Tap drips', cost: 20 })
  expect(Object.keys(form.errors.value)).toEqual(['agreed'])
  form.values.cost = Number.NaN
  expect(form.check()).toBe(false)
})

test('an error from the server is shown at its field until the value changes; a double tap sends once', async () => {
  const form = newForm()
  form.values.title = 'A very long title'
  let sent = 0
  const send = async () => {
    if (++sent === 1) throw failed(200, { success: false, error: 'TOO_LONG' })
    return 'saved'
  }
  const first = form.submit(send)
  expect(await form.submit(send)).toBeUndefined()
  expect(await first).toBeUndefined()
  expect(sent).toBe(1)
  expect(form.errors.value).toEqual({ title: 'This is too long.' })
  expect(form.changed).toBe(true)
  form.values.title = 'Short'
  expect(form.errors.value).toEqual({})
  expect(await form.submit(send)).toBe('saved')
  expect(form.changed).toBe(false)
})

test('changes by others that are merged during saving count as saved, but not what is typed meanwhile', async () => {
  const form = newForm()
  form.values.title = 'Tap drips'
  await form.submit(async () => {
    form.join({ title: '', cost: 20, agreed: true }, { title: 'Tap drips', cost: 20, agreed: true })
    return 'saved'
  })
  expect(form.changed).toBe(false)
  await form.submit(async () => (form.values.title = 'Tap drips again'))
  expect(form.changed).toBe(true)
})

test('shows the error of a field that is not on the page above the form', async () => {
  const form = newForm()
  form.check()
  await vi.waitFor(() => expect(form.refusal.value).toBe('Title: This field is required!'))
})

test('shows an error that concerns the whole form as the server returned it', async () => {
  const form = newForm()
  form.values.title = 'Tap drips'
  await form.submit(() => Promise.reject(failed(200, { errors: ['The end date must be in the future.'] })))
  expect(form.refusal.value).toBe('The end date must be in the future.')
})

test.each<[answer: object, isRefused: boolean]>([
  [{ error: 'validationFailure', dataValidation: { fields: [{ name: 'title', valid: false }] } }, true],
  [{ error: 'validationFailure', dataValidation: { fields: [{ name: 'title', valid: true }] } }, false],
  [{ error: 'body/title must NOT have more than 100 characters' }, true],
  [{ errors: [{ key: 'TOO_LONG' }] }, true],
  [{ error: 'Forbidden' }, false],
])('%j concerns the title: %s', (response, isRefused) => {
  expect(Boolean(fieldErrorFrom(failed(200, response), { name: 'title', reasons: { TOO_LONG: 'Too long' } }))).toBe(
    isRefused,
  )
})

test('a required flag must be checked', () => {
  expect(validateValue({ type: 'flag', required: true }, false)).toBeTruthy()
  expect(validateValue({ type: 'flag' }, false)).toBeUndefined()
})

test('an invalid value in a disabled field does not prevent saving', () => {
  const check = () => 'Invalid'
  expect(validateValue({ check }, 'ann@hotel..example')).toBe('Invalid')
  expect(validateValue({ check, disable: true }, 'ann@hotel..example')).toBeUndefined()
})

test.each<[value: unknown, isWrong: boolean]>([
  [-3, true],
  [32, true],
  [{ name: 'custom', from: Number.NaN, to: null }, true],
  [{ name: 'custom', from: 2, to: 1 }, true],
  [{ name: 'custom', from: 1, to: null }, false],
  ['  ', true],
  ['<p><br></p>', true],
  [0, false],
  [false, false],
  [[], true],
  [null, true],
  [Number.NaN, true],
])('validates the required value %j', (value, isWrong) => {
  expect(validateValue({ required: true, min: 0, max: 31 }, value) !== undefined).toBe(isWrong)
})

test('a field for whole numbers rejects decimals, but may be empty', () => {
  const isValid = (value: number | null) => validateValue({ check: needsWholeNumber }, value) === undefined
  expect([3, 2.5, null].map(isValid)).toEqual([true, false, true])
})
