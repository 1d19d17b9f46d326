import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { createTree } from '@/core/org/trees.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, test } from 'vitest'
import { typeGroups, typeSettings } from './typeGroups.ts'
import type { TypeTree } from './typeTrees.ts'

quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Seaview', products: [] }],
    users: { 5: { ID: 5, name: 'Ann' } },
    groups: { 7: { ID: 7, name: 'Kitchen', quorlID: 1, isPublic: 1 } },
    quorl2user: { 1: [{ userID: 5, isActivated: '1', managedBy: '', states: '' }] },
    group2user: {},
  }),
)
const shelf = { name: 'shelf', type: 'string' as const, label: 'Shelf' }
const info = {
  lock: 'noRepair',
  tree: createTree(() => ({})),
  words: { acception: 'Accept', evaluation: 'Acknowledge', result: 'Result', escalation: 'Escalate' },
  fieldsOf: () => [shelf],
} as Partial<TypeTree> as TypeTree
const groups = typeGroups({ info, quorlID: 1, dataTypes: [] })

const node = (fields: object): CategoryTreeNode => ({ ID: 1, name: 'Type', ...fields })
/** Returns what a form sends if nothing was changed. */
function untouched(path: CategoryTreeNode[]) {
  const own = groups.filter(group => group.isOwn(path.at(-1)!)).map(group => group.name)
  return { own, sent: typeSettings(groups, own, Object.assign({}, ...groups.map(group => group.read(path)))) }
}
const texts = (path: CategoryTreeNode[]) =>
  Object.fromEntries(groups.map(({ name, read, text }) => [name, text(read(path))]))

const nobody = { user: [], groups: [] }
const neutral = {
  recipients: nobody,
  observer: nobody,
  dispatcher: nobody,
  priority: null,
  public: null,
  needsAcception: null,
  needsEvaluation: null,
  needsResult: null,
  recipientEdit: null,
  notificationConfig: null,
  escalation: null,
}
const ownSettings = {
  defaultRecipients: { user: [5], group: [7] },
  priority: 'high',
  isPublic: '0',
  config: { needsAcception: 0, needsEvaluation: 0, needsResult: 1, recipientEdit: 0, finishType: 2 },
  notificationConfig: ['createRecipient'],
  escalationTimes: { escalationType: 'createTime', escalationTime: '120' },
  additionalFields: { shelf: 'B2' },
}

test('a type without settings inherits and shows those of its parents', () => {
  const path = [node(ownSettings), node({ defaultObservers: { user: [5], group: [] } }), node({ dispatcher: '[]' })]
  expect(untouched(path)).toEqual({ own: [], sent: neutral })
  expect(texts(path)).toMatchObject({
    recipients: 'Kitchen, Ann',
    observer: 'Ann',
    dispatcher: '',
    public: 'Not public',
    options: 'Result · Completion: Cooperative',
    notificationConfig: 'About creation: To recipients',
    'field shelf': 'B2',
  })
})

test("a type's own settings are sent unchanged", () => {
  const { own, sent } = untouched([node({ priority: 'low', dispatcher: { user: [5] } }), node(ownSettings)])
  expect(own).toEqual([
    'recipients',
    'priority',
    'public',
    'options',
    'notificationConfig',
    'escalation',
    'field shelf',
  ])
  expect(sent).toEqual({
    ...neutral,
    recipients: { user: [5], group: [7] },
    priority: 'high',
    public: 'no',
    needsAcception: false,
    needsEvaluation: false,
    needsResult: true,
    recipientEdit: false,
    finishType: 2,
    notificationConfig: ['createRecipient'],
    escalation: { escalationType: 'createTime', escalationTime: 120, sendEscalation: true },
    additionalFields: { shelf: { name: 'shelf', value: 'B2' } },
  })
})

test.each([
  [{ notificationType: 'NONE' }, ['options'], { needsResult: true, finishType: 2 }],
  [{ notificationConfig: [] }, ['notificationConfig'], { notificationConfig: [] }],
  [
    { escalationTimes: { escalationType: 'createTime', escalationTime: 'no' } },
    ['escalation'],
    { escalation: { escalationType: 'createTime', escalationTime: 'no', sendEscalation: false } },
  ],
])('%j overrides %j', (fields, own, sent) => {
  expect(untouched([node(ownSettings), node(fields)])).toMatchObject({ own, sent })
})
