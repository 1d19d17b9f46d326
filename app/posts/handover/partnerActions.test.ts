import type { ApiAction } from '@api/posts/handovers.ts'
import { expect, it } from 'vitest'
import { getChecklistRecipients } from './handoverChecklist.ts'
import { fieldValues } from './partnerActions.ts'

const action = (fields: ApiAction['fields']): ApiAction => ({ action: 'answer', label: '', actionType: 'info', fields })
const text = { field: 'text', type: 'text' as const }

it.each([
  ['sends nothing without fields', undefined, {}, []],
  ['sends a plain text by its key', [text], { text: '<p>Sorry</p>' }, { text: '<p>Sorry</p>' }],
  ['leaves out an empty text', [{ ...text, optional: true }], { text: '<p><br></p>' }, {}],
  [
    'sends "no" as a value',
    [{ name: 'public', type: 'bool' as const }],
    { public: false },
    { public: { name: 'public', value: false } },
  ],
  [
    'sends groups with their type and ID',
    [{ name: 'to', type: 'user_group' as const }],
    { to: [{ type: 'group', ID: 3, name: 'Bar' }] },
    { to: { name: 'to', value: [{ type: 'group', ID: 3 }] } },
  ],
])('%s', (_what, fields, values, sent) => expect(fieldValues(action(fields), values)).toEqual(sent))

it("a handover's checklist lists all users involved, but only recipients and the author have a role in it", () => {
  const role = (recipientID: number, recipientRoles: string) => ({ recipientID, recipientRoles })
  const roles = [role(1, 'creater commenter'), role(2, 'recipient'), role(3, 'observer')]
  expect(getChecklistRecipients({ roles }, 9)).toEqual({
    1: { roles: ['creater'] },
    2: { roles: ['recipient'] },
    3: { roles: [] },
    9: { roles: [] },
  })
})
