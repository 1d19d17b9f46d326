import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { stavoraIntent, type IntentInfos } from '@/core/pages/stavoraIntent.ts'
import { openDialogs } from '@/ui/dialogs/dialogs.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { taskIntents } from './taskIntents.ts'

const tool = { key: 'lost', name: 'Lost', productName: 'lost', v2_tasks_type: 'LOST_1', baseCtrl: 'lost' }
const quorl = { products: ['tasks2', 'repairTool', 'guestRequest', 'lost'], tmTools: [tool] }
const write = { write: true }
/** The user has all rights in the first two hotels, and may only create tasks in the third. */
const own = { tasks: { createSelf: true } }
const all = { ...own, repair: { createOther: true }, walkthrough: write, inspection: write, lost: write }

router.addRoute({ path: '/:any(.*)*', component: { render: () => null } })
stavoraIntent.addListener(taskIntents)
vi.spyOn(rights, 'ready').mockResolvedValue({})
vi.spyOn(rights, 'of').mockImplementation(quorlID => (Number(quorlID) === 3 ? own : all))

beforeEach(async () => {
  const entries = ['Bay', 'Park', 'Office'].map((name, at) => ({ ID: at + 1, name, ...quorl }))
  quorls.set(buildDirectory({ quorls: entries, users: {}, groups: {}, quorl2user: {}, group2user: {} }))
  quorls.setNames({ 1: 'Bay', 2: 'Park', 3: 'Office' })
  await router.push('/tasks/detail/5/6')
})

const at = () => router.currentRoute.value.fullPath
function ask(type: string, infos: IntentInfos) {
  const intent = stavoraIntent.create(type, infos)
  expect(stavoraIntent.handle(intent)).toBe(true)
  return intent
}

it.each([
  ['create_task', { quorlID: 3 }, '/tasks/create/3?intentID='],
  ['create_walk', { quorlID: 1, useTemplateID: 8 }, '/walk/create/1?type=WALK&useTemplateID=8&intentID='],
  ['create_inspection', { quorlID: 1 }, '/walk/create/1?type=INSPECTION&intentID='],
  ['createRepair', { quorlID: '2' }, '/repair/create/2/REPAIR?intentID='],
  ['create_generic_LOST_1', { quorlID: 1 }, '/tmTool/lost/create/1?type=LOST_1&intentID='],
])('%s opens its form', async (type, infos, address) => {
  const { id } = ask(type, infos)
  await vi.waitFor(() => expect(at()).toBe(address + id))
})

it('lets the user choose among the quorls in which they may create the entry', async () => {
  const { id } = ask('create_repair', {})
  await vi.waitFor(() => expect(openDialogs).toHaveLength(1))
  const { choices } = openDialogs[0]!.props as { choices: { text: string; value: unknown }[] }
  expect(choices.map(({ text }) => text)).toEqual(['Bay', 'Park'])
  openDialogs[0]!.close(2)
  await vi.waitFor(() => expect(at()).toBe(`/repair/create/2/REPAIR?intentID=${id}`))
})

it('stays on the page, and rejects the request, if the user may not create the entry', async () => {
  const { promise } = ask('create_repair', { quorlID: 3 })
  await vi.waitFor(() => expect(openDialogs).toHaveLength(1))
  openDialogs[0]!.close('ok')
  await expect(promise).rejects.toBe('cancel')
  expect(at()).toBe('/tasks/detail/5/6')
})

it('ignores other types of entries', () => {
  for (const type of ['create_handover', 'create_generic_UNKNOWN', 'create_constructor']) {
    expect(stavoraIntent.handle(stavoraIntent.create(type, {})), type).toBe(false)
  }
})
