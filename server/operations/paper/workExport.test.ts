import { expect, test } from 'vitest'
import { openRooms } from '../fixture.ts'
import { dayText } from '../records.ts'

test('the table of works says the same state in the words of each routine', async () => {
  const { ann, ben, today, mine, step, post } = await openRooms()
  const [cleaning] = await mine(ben, 2)
  await step(ben, cleaning!, 'in_progress')
  await step(ben, cleaning!, 'done')

  const day = dayText(today)
  const asked = { selectedQuorl: 1, duration: 'custom', fromDate: day, toDate: day, format: 'csv' }
  const { csv } = (await post('/qvStatistic/export', asked, ann)).json()
  const rows = csv.split('\r\n').map((row: string) => row.replaceAll('"', '').split(',').slice(1, 6).join(' '))
  expect(rows.slice(1)).toEqual([
    '101 inspection Stayover Clean Ann Lee',
    '101 housekeeping Stayover Clean Ben Bo',
    '102 inspection Departure Waiting for cleaning Ann Lee',
    '102 housekeeping Departure Waiting for checkout Ben Bo',
  ])
})
