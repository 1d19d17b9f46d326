import { expect, test } from 'vitest'
import { defaultDeadline, newTaskForm, renewedDeadline } from './taskForm.ts'

const opened = new Date(2026, 11, 24, 15)
const previousDefault = defaultDeadline(opened)
const nextMorning = new Date(2026, 11, 25, 8)
const nextNoon = new Date(2026, 11, 25, 12)

test.each([
  ['an untouched form on the same day', {}, false, opened, false],
  ['an untouched form on the next day', {}, false, nextMorning, true],
  ['a form with input before the deadline', {}, true, nextMorning, false],
  ['a form with input after the deadline', {}, true, nextNoon, true],
  ['a deadline that the user has selected', { deadline: previousDefault + 60 }, false, nextNoon, false],
  ['a form without a deadline', { deadline: null }, false, nextNoon, false],
  ['a series', { repeat: { ...newTaskForm(opened).repeat, useRepeats: true } }, false, nextNoon, false],
])('%s gets the current default deadline or keeps its own', (_, values, isBegun, now, isRenewed) => {
  const form = { ...newTaskForm(opened), ...values }
  const { deadline, repeat } = newTaskForm(now)
  expect(renewedDeadline(form, { previousDefault, isBegun }, now)).toEqual(isRenewed ? { deadline, repeat } : undefined)
})
