import { expect, it, vi } from 'vitest'
import { stavoraIntent } from './stavoraIntent.ts'

const listenerFor = (type: string) => ({
  match: (intent: { type: string }) => intent.type === type,
  handle: vi.fn(),
})

it('passes an intent to the first matching listener until that one is removed', () => {
  const [other, first, second] = [listenerFor('create_walk'), listenerFor('create_task'), listenerFor('create_task')]
  const remove = [other, first, second].map(stavoraIntent.addListener)
  const intent = stavoraIntent.create('create_task', { quorlID: 1 })

  expect(stavoraIntent.handle(intent)).toBe(true)
  expect(first.handle).toHaveBeenCalledExactlyOnceWith(intent)
  remove[1]!()
  expect(stavoraIntent.handle(intent)).toBe(true)
  expect(first.handle).toHaveBeenCalledOnce()
  expect(second.handle).toHaveBeenCalledExactlyOnceWith(intent)
  expect(other.handle).not.toHaveBeenCalled()
  remove[2]!()
  expect(stavoraIntent.handle(intent)).toBe(false)
  expect(stavoraIntent.get(intent.id)).toBe(intent)
})

it('keeps the saved entry if the form is cancelled afterwards', async () => {
  const intent = stavoraIntent.create<{ event: number }>('create_task', {})
  intent.resolve({ event: 7 })
  intent.reject('cancel')
  expect(await intent.promise).toEqual({ event: 7 })
  expect(stavoraIntent.get(intent.id)).toBeUndefined()
})

it('rejects if the form is cancelled', async () => {
  const intent = stavoraIntent.create('create_task', {})
  intent.reject('cancel')
  intent.resolve('late')
  await expect(intent.promise).rejects.toBe('cancel')
  expect(stavoraIntent.get(intent.id)).toBeUndefined()
})
