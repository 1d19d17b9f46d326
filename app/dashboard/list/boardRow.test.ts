import { expect, it } from 'vitest'
import { boardRow } from './boardRow.ts'
import type { Cells } from './cell.ts'

interface Post {
  ID: number
  title: string
  user?: string
}

const cells: Cells<Post> = {
  title: { label: () => '', text: ({ title }) => title, marks: () => [{ text: 'New', tone: 'progress' }, undefined] },
  date: { label: () => '', text: () => 'today' },
  user: { label: () => '', text: ({ user }) => user },
  recipients: { label: () => '', text: () => 'Kitchen' },
}
const post: Post = { ID: 1, title: 'Breakfast', user: 'Maya' }

it.each([
  [post, ['title', 'user', 'recipients', 'date'], 'Breakfast', 'Maya → Kitchen · today', 1],
  [post, ['date', 'title', 'recipients'], 'today', 'Breakfast · Kitchen', 1],
  [{ ...post, user: undefined }, ['title', 'user', 'recipients'], 'Breakfast', 'Kitchen', 1],
  [post, ['user', 'recipients'], 'Maya → Kitchen', '', 0],
  [post, ['constructor', 'gone'], 'its name', '', 0],
])('renders %j with the cells %j', (item, chosen, title, facts, marks) => {
  const row = boardRow(item, { cells, chosen, key: '1', name: 'its name' })
  expect([row.title, row.facts, row.marks.length]).toEqual([title, facts, marks])
})
