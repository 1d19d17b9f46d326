import { router } from '@/core/router.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { Component } from 'vue'
import { openDialog } from '../dialogs.ts'
import type { AnyValues } from './formFields.ts'
import GenericFormModal from './GenericFormModal.vue'

/** A field whose answer is its bare value, under its key. */
export type PlainField = Omit<GenericField, 'name'> & { key: string }

export interface GenericFormConfig {
  fields: (GenericField | PlainField)[]
  headline?: string
  buttons?: { confirm?: string; cancel?: string }
  quorlID?: Id
}

export interface FormEnding<Answer = AnyValues, Typed = AnyValues> {
  answer?: Answer
  /** What stood in the dialog when it gave way to the form of another entry. */
  typed?: Typed
}

const backOnPage = (path: string) =>
  new Promise<void>(done => {
    const off = router.afterEach(to => {
      if (to.path !== path) return
      off()
      done()
    })
  })

/** A dialog with fields that may lead to the form of another entry: it comes back with what was `typed` in it. */
export async function openForm<Answer>(component: Component, props: object, former?: unknown): Promise<Answer> {
  const { path } = router.currentRoute.value
  const { answer, typed } = await openDialog<FormEnding<Answer, unknown>>(component, { ...props, typed: former }).result
  if (answer) return answer
  await backOnPage(path)
  return openForm(component, props, typed)
}

/** Asks for the fields that the server describes. Gives what was filled in, by name; rejected when it was left. */
export const genericFormModal = {
  open: (config: GenericFormConfig) => openForm<AnyValues>(GenericFormModal, { config }),
}
