import { expect, test } from 'vitest'
import { defaultDeadline, newTaskForm, renewedDeadline } from './taskForm.ts'

const opened = new Date(2026, 11, 24, 15)
const previousDefault = defaultDeadline(opened)
const nextMorning = new Date(2026, 11, 25, 8)
const nextNoon = new Date(2026, 11, 25, 12)

test.each([
  ['an untouched form keeps its deadline on the same day', {}, false, opened, false],
  ['an untouched form gets the current default deadline on the next day', {}, false, nextMorning, true],
  ['a form with input keeps its deadline until it is over', {}, true, nextMorning, false],
  ['a form with input gets the current default deadline once the previous one is over', {}, true, nextNoon, true],
  ['a deadline that the user has selected stays', { deadline: previousDefault + 60 }, false, nextNoon, false],
  ['a form without a deadline stays without one', { deadline: null }, false, nextNoon, false],
  [
    'a series keeps its deadline',
    { repeat: { ...newTaskForm(opened).repeat, useRepeats: true } },
    false,
    nextNoon,
    false,
  ],
])('%s', (_, values, isBegun, now, isRenewed) => {
  const form = { ...newTaskForm(opened), ...values }
  const { deadline, repeat } = newTaskForm(now)
  expect(renewedDeadline(form, { previousDefault, isBegun }, now)).toEqual(isRenewed ? { deadline, repeat } : undefined)
})
