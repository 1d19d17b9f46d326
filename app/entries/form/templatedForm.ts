import type { Form } from '@/ui/inputs/useForm.ts'
import type { Id } from '@api/common.ts'
import type { TemplateRecord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'
import type { Ref } from 'vue'

/** What the form of any kind of entry says about its templates and drafts. */
export interface TemplatedForm {
  /** Where its content comes from. */
  template: Ref<TemplateRecord | undefined>
  /** Nothing for kinds without templates. */
  templateKind: Readonly<Ref<TemplateKind | undefined>>
  quorlID: Readonly<Ref<Id>>
  isNew: boolean
  /** When the draft was kept that somebody goes on with. */
  reopened: Readonly<Ref<number | undefined>>
  applyTemplate(record: TemplateRecord): Promise<unknown>
  leaveTemplate(): void
  saveAsTemplate(): Promise<unknown>
  deleteDraft(): Promise<unknown>
}

/** What the page around any form shows and does. */
export interface PlainForm {
  form: Pick<Form, 'id' | 'refusal'>
  /** What it begins with is there. */
  isReady: Readonly<Ref<boolean>>
  /** Why that can't be had. */
  failure: Readonly<Ref<unknown>>
  open(): unknown
  submit(): unknown
  leave(): unknown
}

/** With templates and drafts. */
export interface PagedForm extends TemplatedForm, PlainForm {
  /** The entry was changed after the draft was kept. */
  hasConflict: Readonly<Ref<boolean>>
  hasTemplates(): unknown
}
