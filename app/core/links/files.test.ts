/*
 * Checks the way of a file's address from its stored form to the one a browser loads, and back.
 * The tests share one file record and one file token, which is set before they run because links
 * read it from the user.
 */
import { expect, test } from 'vitest'
import { apiBase } from '../environment.ts'
import { user } from '../session/user.ts'
import { addBaseUrl, getFileLink, withFileAccess, removeBaseUrl, storedAddress } from './files.ts'

const plan = {
  ID: 7,
  hash: 'ab12',
  title: 'Plan & map.pdf',
  fileName: 'uploads/f/plan 1.pdf',
  mimeType: 'application/pdf',
  role: 'attachement',
}
const proof = 'h=ab12&i=7&SI=token'
user.update({ fileToken: 'token' })

test('a file link contains the title and one current access key; links to other servers contain no key', () => {
  // The old h, i and SI go before the current ones are added, so each occurs once.
  const old = { ...plan, fileName: 'uploads/f/plan 1.pdf?h=99&i=7&SI=old' }
  const address = `${apiBase}uploads/f/plan%201.pdf`
  expect(getFileLink(old)).toBe(`${address}?noDownload&title=Plan%20%26%20map.pdf&${proof}`)
  expect(getFileLink(old, true)).toBe(`${address}?title=Plan%20%26%20map.pdf&${proof}`)
  // An empty title keeps this address bare, since a title would be added even to one on another
  // server.
  const link = { ...plan, fileName: 'https://elsewhere.example/uploads/a.pdf', title: '', mimeType: 'link/external' }
  expect(getFileLink(link)).toBe('https://elsewhere.example/uploads/a.pdf')
})

test('an address in a text gets the reader’s access key, and is stored without it', () => {
  // Only the role "attachement" adds noDownload and a title; an image gets just the access
  // parameters.
  const photo = { ...plan, fileName: 'uploads/f/a.jpg', role: 'image', title: 'a.jpg' }
  expect(withFileAccess('/uploads/f/a.jpg?h=99&i=7&SI=old', [photo])).toBe(`/uploads/f/a.jpg?${proof}`)
  expect(withFileAccess('/uploads/f/b.jpg', [photo])).toBe('/uploads/f/b.jpg')
  // Here the file comes last, so the first "&" after it is turned into "?" before the access
  // parameters are removed.
  const fitted = `${apiBase}components/default/ressourceServer/fitImage.php?width=9&stretch=1&file=/uploads/f/a.jpg&${proof}`
  for (const shown of [`/uploads/f/a.jpg?${proof}`, `${apiBase}uploads/f/a.jpg?${proof}`, fitted]) {
    expect(storedAddress(shown)).toBe('/uploads/f/a.jpg')
  }
  expect(storedAddress('https://elsewhere.example/?h=1&i=2')).toBe('https://elsewhere.example/?h=1&i=2')
})

test.each([
  ['/dist/builds/300/img/smile.png', `${apiBase}img/smile.png`],
  ['/uploads/f/a.jpg', `${apiBase}uploads/f/a.jpg`],
  ['//elsewhere.example/a.jpg', '//elsewhere.example/a.jpg'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
])('the page loads %s from %s', (stored, shown) => {
  expect(addBaseUrl(stored)).toBe(shown)
  expect(removeBaseUrl(`${apiBase}uploads/f/a.jpg`)).toBe('/uploads/f/a.jpg')
})
