import { expect, test } from 'vitest'
import { createFairQueue } from './fairQueue.ts'

test('one user with many jobs leaves a slot to the others, who take turns', async () => {
  const turn = createFairQueue(2)
  const started: string[] = []
  let endLong = () => {}
  const long = new Promise<void>(end => (endLong = end))
  const work = (name: string, take?: Promise<void>) => turn(() => (started.push(name), take), name[0])

  const all = [work('a1', long), work('a2'), work('a3')]
  const others = [work('b1'), work('b2'), work('c1'), work('b3')]
  await Promise.all(others)
  expect(started).toEqual(['a1', 'b1', 'c1', 'b2', 'b3'])
  endLong()
  await Promise.all(all)
  expect(started.slice(5)).toEqual(['a2', 'a3'])

  // A failed job frees its slot.
  await expect(turn(() => Promise.reject(new Error('broken')), 'a')).rejects.toThrow('broken')
  await Promise.all([work('a4'), work('a5')])
})
