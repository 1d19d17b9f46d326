import type { Answer } from '@api/common.ts'

/** What the server answered, where it did what was asked; its refusal is thrown as it came. */
export async function accepted<T extends Answer>(request: PromiseLike<T>): Promise<T> {
  const answer = await request
  if (!answer.success) throw answer
  return answer
}
