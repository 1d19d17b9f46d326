import { expect, test } from 'vitest'
import { cleanPaste } from './cleanPaste.ts'

test.each(['', '<meta charset="utf-8">', '<!--StartFragment-->'])(
  'rows without their table stay rows, also after "%s"',
  start => {
    const pasted = cleanPaste(`${start}<tr><td>Room</td><td>State</td></tr>`)
    expect([...pasted.querySelectorAll('table td')].map(cell => cell.textContent)).toEqual(['Room', 'State'])
  },
)
