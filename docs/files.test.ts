import { existsSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const root = new URL('../', import.meta.url)

test.each(['README.md', 'docs/adding.md'])('the files that %s names are there', page => {
  const named = readFileSync(new URL(page, root), 'utf8').matchAll(/`((?:api|app|docs|server|scripts)\/[\w./-]*)`/g)
  const paths = [...new Set([...named].map(([, path]) => path!))]
  expect(paths).not.toEqual([])
  expect(paths.filter(path => !existsSync(new URL(path, root)))).toEqual([])
})
