import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, onTestFinished, test } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useExtraFields } from './useExtraFields.ts'
import type { TaskFormApi } from './useTaskForm.ts'

test('the fields of a tool get the defaults of the selected category, in the format of their inputs', async () => {
  const values = { category: [] }
  const additionalFields = { finder: '[{"type":"user","ID":5}]', worth: '20' }
  const coats = { ID: 2, additionalFields } as unknown as CategoryTreeNode
  const path = ref([coats])
  const task = {
    form: { values, fill: (loadedValues: object) => Object.assign(values, loadedValues) },
    type: ref('FOUND'),
    entry: ref(),
    extras: ref([
      { name: 'finder', type: 'user_group' },
      { name: 'worth', type: 'number' },
    ]),
  }
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  scope.run(() => useExtraFields(task as unknown as TaskFormApi, path))
  expect(values).toMatchObject({ 'extra finder': [{ type: 'user', ID: 5 }], 'extra worth': 20 })

  path.value = []
  await nextTick()
  expect(values).toMatchObject({ 'extra finder': [], 'extra worth': null })
})
