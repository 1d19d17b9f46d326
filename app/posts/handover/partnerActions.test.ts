import type { ApiAction } from '@api/posts/handovers.ts'
import { expect, it } from 'vitest'
import { getChecklistRecipients } from './handoverChecklist.ts'
import { fieldValues } from './partnerActions.ts'

const action = (fields: ApiAction['fields']): ApiAction => ({ action: 'answer', label: '', actionType: 'info', fields })
const text = { field: 'text', type: 'text' as const }

it.each([
  ['without fields there is nothing to send', undefined, {}, []],
  ['a text goes by itself', [text], { text: '<p>Sorry</p>' }, { text: '<p>Sorry</p>' }],
  ['an empty one stays here', [{ ...text, optional: true }], { text: '<p><br></p>' }, {}],
  [
    '"no" is an answer',
    [{ name: 'public', type: 'bool' as const }],
    { public: false },
    { public: { name: 'public', value: false } },
  ],
  [
    'groups are named',
    [{ name: 'to', type: 'user_group' as const }],
    { to: [{ type: 'group', ID: 3, name: 'Bar' }] },
    { to: { name: 'to', value: [{ type: 'group', ID: 3 }] } },
  ],
])('%s', (_what, fields, values, sent) => expect(fieldValues(action(fields), values)).toEqual(sent))

it('whoever reads a handover is among the people of its checklist, and answers as a recipient or its author', () => {
  const role = (recipientID: number, recipientRoles: string) => ({ recipientID, recipientRoles })
  const roles = [role(1, 'creater commenter'), role(2, 'recipient'), role(3, 'observer')]
  expect(getChecklistRecipients({ roles }, 9)).toEqual({
    1: { roles: ['creater'] },
    2: { roles: ['recipient'] },
    3: { roles: [] },
    9: { roles: [] },
  })
})
