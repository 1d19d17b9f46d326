import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const root = new URL('../', import.meta.url)

/** As links name a heading. */
const anchor = (heading: string) =>
  heading
    .toLowerCase()
    .replace(/[^\p{L}\d -]/gu, '')
    .replaceAll(' ', '-')

function isThere(target: URL) {
  if (!existsSync(target)) return false
  const headings = () => [...readFileSync(target, 'utf8').matchAll(/^#+ (.+)$/gm)].map(([, heading]) => heading!)
  return !target.hash || headings().some(heading => `#${anchor(heading)}` === target.hash)
}

test.each(['README.md', 'CONTRIBUTING.md', 'docs/running.md'])('what %s names and links to is there', path => {
  const page = new URL(path, root)
  const text = readFileSync(page, 'utf8')
  const named = [...text.matchAll(/`((?:api|app|docs|server|scripts)\/[\w./-]*)`/g)].map(([, to]) => new URL(to!, root))
  const linked = [...text.matchAll(/\]\((?!https?:)(.+?)\)/g)].map(([, to]) => new URL(to!, page))
  const targets = [...named, ...linked]
  expect(targets).not.toEqual([])
  expect(targets.filter(target => !isThere(target)).map(String)).toEqual([])
})
