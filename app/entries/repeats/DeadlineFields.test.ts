import FormField from '@/ui/forms/FormField.vue'
import type { FormField as Field } from '@/ui/forms/formFields.ts'
import { Quasar } from 'quasar'
import { expect, it } from 'vitest'
import { createApp, h } from 'vue'
import DeadlineFields from './DeadlineFields.vue'

it('says in a form that there is no deadline', () => {
  const field: Field = {
    name: 'deadline',
    type: 'own',
    component: DeadlineFields,
    label: 'Due',
    settings: { canBeNone: true },
  }
  const app = createApp(() => h(FormField, { field, modelValue: null })).use(Quasar)
  const root = document.createElement('div')
  app.mount(root)
  expect(root.textContent).toContain('No deadline')
  app.unmount()
})
