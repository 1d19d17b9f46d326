/*
 * Saves the form of an appointment twice in a fresh test hotel, first to create it and then as the
 * change under test, and checks what the second save did. Each table row gives the creator, the
 * first form, the editor, the second form and the outcome. The outcome is an error message if it
 * is a string, and otherwise the columns to find in the database.
 */
import { expect, test } from 'vitest'
import { ann, ben, createCalendarTestHotel, dora, type Changes } from './fixture.ts'

const templateWith = (basicData: Changes['basicData']): Changes => ({
  editOptions: { type: 'CALENDAR_TEMPLATE' },
  basicData,
})
/**
 * The test compares the first form with `template` by identity, so a row that needs Ben's edit
 * right must use this very object, not an equal one.
 */
const [template, draft] = [templateWith({}), templateWith({ isDraft: true })]
const observed = { observers: { user: [dora] } }
const office = 3

// Ben may edit Ann's templates, but not publish his own.
test.for<[title: string, creatorID: number, Changes, editorID: number, change: Changes, expected: object | string]>([
  ['publishes a draft', ann, draft, ann, template, { isTemplate: 1, isDraft: 0 }],
  ['does not publish a draft without permission', ben, draft, ben, template, 'You don’t have permission to do this.'],
  ['turns a template of the user into a draft', ann, template, ann, draft, { isTemplate: 1, isDraft: 1 }],
  ['turns no template of another user into a draft', ann, template, ben, draft, { isTemplate: 1, isDraft: 0 }],
  ['turns no appointment into a draft', ann, {}, ann, draft, { isTemplate: 0, isDraft: 0 }],
  ['leaves out an invalid calendar', ann, template, ben, templateWith({ calendarID: office }), { calendarID: null }],
  ['keeps the observers if the form has none', ann, observed, ann, {}, { observers: '[4]' }],
  ['removes observers', ann, observed, ann, { observers: { user: [] } }, { observers: '[]' }],
  [
    'moves nothing to another hotel',
    ann,
    {},
    ann,
    { basicData: { quorlID: 2 } },
    'This can’t be moved to another hotel.',
  ],
])('saving the form of an appointment %s', async ([, creatorID, before, editorID, change, expected]) => {
  const { app, call, edit } = await createCalendarTestHotel()
  const { taskID, dayID } = (await edit(creatorID, 'Tasting', before)).event
  if (before === template) {
    const record = { title: 'Tasting', description: '', itemType: 'calendar', itemID: taskID, quorlID: 1 }
    await call(creatorID, 'templates/editTemplate_calendar', { ...record, userRights: { [ben]: 'edit' } })
  }
  const { error } = await edit(editorID, 'Tasting', {
    ...change,
    editOptions: { ...change.editOptions, taskID, dayID },
  })
  // Has no condition, so it relies on the hotel holding only this appointment. The join picks the
  // version in use after the second save.
  const stored = app.db.get(
    `SELECT isTemplate, isDraft, calendarID, options ->> '$.observers.user' AS observers
     FROM appointments JOIN appointmentVersions ON appointmentVersions.ID = versionID`,
  )
  if (typeof expected === 'string') expect(error).toBe(expected)
  else expect(stored).toMatchObject(expected)
})
