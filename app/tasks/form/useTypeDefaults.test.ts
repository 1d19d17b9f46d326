import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { createTree } from '@/core/org/trees.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref, shallowRef } from 'vue'
import { newTaskForm, type TaskForm } from './taskForm.ts'
import type { TaskFormApi } from './useTaskForm.ts'
import { useTypeDefaults } from './useTypeDefaults.ts'

const group = (ID: number) => ({ user: [], group: [ID] })
const types = () => {
  const lift = { ID: 2, name: 'Lift', defaultRecipients: group(7) }
  const root = { ID: 1, name: 'Hotel', level: 1, dispatcher: group(9), children: [lift, { ID: 3, name: 'Taps' }] }
  return { 1: { ...root, defaultRecipients: group(8) } as unknown as CategoryTreeNode }
}

function open(word: string) {
  vi.spyOn(rights, 'hasAccess').mockReturnValue(true)
  quorls.setGroup2User({ 7: [5], 8: [5], 9: [5] })
  const tree = shallowRef<ReturnType<typeof types> | undefined>(types())
  const values = reactive(newTaskForm())
  const replace = (next: Partial<TaskForm>) => void Object.assign(values, next)
  const task = {
    form: { values, replace, fill: replace },
    type: ref(word),
    quorlID: ref(1),
    kind: ref({ tree: createTree(() => tree.value) }),
    isNew: true,
    isDispatched: ref(false),
  }
  const scope = effectScope()
  scope.run(() => useTypeDefaults(task as unknown as TaskFormApi))
  onTestFinished(() => scope.stop())
  return { values, tree }
}

test("choosing another type replaces the recipients, reloading the same type doesn't", async () => {
  const { values, tree } = open('REPAIR')
  const choose = async (ID: number) => {
    values.category = [{ type: 'category', ID, name: '', shortName: '' }]
    await nextTick()
  }
  await choose(2)
  expect(values.recipientList).toMatchObject([{ type: 'group', ID: 7 }])

  values.recipientList = [{ type: 'user', ID: 5, name: 'Karim' }]
  for (const loadedTypes of [types(), undefined, types()]) {
    tree.value = loadedTypes
    await nextTick()
  }
  expect(values.recipientList).toMatchObject([{ type: 'user', ID: 5 }])

  await choose(3)
  expect(values.recipientList).toMatchObject([{ type: 'group', ID: 8 }])
})

test("replacing a group by another one doesn't change whether the task has to be accepted", async () => {
  const { values } = open('TASK')
  const give = async (...recipientList: TaskForm['recipientList']) => {
    Object.assign(values, { recipientList })
    await nextTick()
  }
  values.taskType = 'one'
  await give({ type: 'user', ID: 5, name: 'Karim' })
  expect(values.needsAcception).toBe(false)
  await give()
  await give({ type: 'group', ID: 7, name: 'Reception' })
  expect(values.needsAcception).toBe(true)
  values.needsAcception = false
  await give()
  await give({ type: 'group', ID: 8, name: 'Housekeeping' })
  expect(values.needsAcception).toBe(false)
})
