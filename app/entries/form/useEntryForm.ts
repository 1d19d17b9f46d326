import { appHistory } from '@/core/appHistory.ts'
import { events } from '@/core/events.ts'
import { router } from '@/core/router.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { DraftContent, EditTemplateRequest, TemplateRecord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'
import { computed, onScopeDispose, toValue, type MaybeRefOrGetter } from 'vue'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import { intentHandler } from '../uploads/intentHandler.ts'
import type { FormFiles } from './formFiles.ts'
import type { FormOpening } from './formOpening.ts'
import type { TemplatedForm } from './templatedForm.ts'
import { useDraft, type KeptContent } from './useDraft.ts'
import { useFormContent } from './useFormContent.ts'
import { useFormLife } from './useFormLife.ts'

/** The hidden entry in which a draft or template was saved, and what its record says besides. */
interface StoredContent extends Pick<EditTemplateRequest, 'itemID' | 'quorlID' | 'options'> {
  content: DraftContent
}

type ContentSteps<Content> = Omit<Parameters<typeof useFormContent<Content>>[0], 'draft' | 'kind' | 'opened'>

interface EntryFormSteps<Content, Saved> extends ContentSteps<Content> {
  files: Pick<FormFiles, 'uploadApi'>
  opened: FormOpening<Saved>
  /** The word for its templates and drafts; nothing for kinds that have neither. */
  kind: MaybeRefOrGetter<TemplateKind | undefined>
  titles: () => [create: string, change: string]
  /** What somebody has called the entry. */
  entryTitle?: () => string
  /** The hotel that it is for. */
  place: () => string
  /** On the button that saves a changed entry. */
  saveText: () => string
  /** The same for a new one, where it isn't sent to anybody. */
  createText?: () => string
  /** Whether leaving now would lose something. */
  isChanged: () => boolean
  /** All that stands in the form, as a text. */
  snapshot: () => string
  /** Keeps what stands there as a hidden entry, in place of the former one. */
  storeContent: (role: 'draft' | 'template', former?: Pick<TemplateRecord, 'itemID'>) => Promise<StoredContent>
  /** Saves it for good, as an entry of its own when somebody else has changed the first one meanwhile. */
  save: (isOwn: boolean) => Promise<Saved | undefined>
  /** What was saved, and where it shows. */
  entryOf: (saved: Saved) => { item: object; url: string }
  leave: () => unknown
}

const templateTitles = () => [lang.t('New template', 'templates'), lang.t('Edit template', 'templates')] as const

/** The form of an entry that has drafts and templates: it opens, keeps a draft, is saved, and leads on. */
export function useEntryForm<Content, Saved extends object>(steps: EntryFormSteps<Content, Saved>) {
  const { opened, isChange, template, quorlID, leave } = steps
  const { intent } = opened
  const isOfTemplate = Boolean(opened.editTemplateID || opened.createTemplate)
  const isNew = !isChange && !opened.editTemplateID
  let isGivenUp = false
  const isChanged = () => !isGivenUp && steps.isChanged()
  const kind = computed(() => toValue(steps.kind))
  const keepsDraft = () => Boolean(kind.value) && !isOfTemplate

  async function storeDraft(former: KeptContent | undefined) {
    const { content, ...stored } = await steps.storeContent('draft', former)
    const options = { isDraft: true, originalTemplateID: template.value?.ID, ...stored.options }
    const record = { ...stored, title: '', description: '', categoryID: 0, itemType: kind.value!, options }
    return { record, content }
  }
  const draft = useDraft({
    type: () => kind.value!,
    isWorthIt: () => keepsDraft() && content.isReady.value && isChanged(),
    snapshot: steps.snapshot,
    store: storeDraft,
  })
  const content = useFormContent({ ...steps, kind: () => kind.value, draft })

  /** Asks for its name first. */
  async function saveAsTemplate(): Promise<TemplateRecord | undefined> {
    const type = kind.value!
    const former = opened.editTemplateID ? template.value : undefined
    const saved = await createTemplateModal
      .open({
        type,
        quorlID: quorlID(),
        template: former,
        categoryID: opened.templateCategoryID,
        title: steps.entryTitle?.(),
        async save(settings) {
          const { itemID, options, ...stored } = await steps.storeContent('template', former)
          const record = { itemID, options, quorlID: stored.quorlID, itemType: type, ...settings }
          return (await templates.editTemplate(type, { ...record, ...(former && { templateID: former.ID }) })).template
        },
      })
      .result.catch(() => undefined)
    if (saved && !isOfTemplate) template.value = saved
    return saved
  }

  async function deleteDraft() {
    const isSure = await confirmModal.ask({
      headline: lang.t('Delete draft', 'templates'),
      text: lang.t('Do you really want to delete this draft?', 'templates'),
      yes: lang.t('Delete', 'templates'),
      danger: true,
    })
    if (!isSure) return
    try {
      await draft.drop()
      isGivenUp = true
      leave()
    } catch (failure) {
      void errorHandler.errorMessage(failure)
    }
  }

  async function showSaved(saved: Saved) {
    const { item, url } = steps.entryOf(saved)
    intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item })
    // Where it stands in them, only the server knows.
    readListsAgain()
    // Whoever asked for the entry goes on with it.
    if (intent?.infos.preventOpening) return
    if (isNew) await router.replace(url)
    else await appHistory.leaveFor(url)
  }

  const { submit, busy } = useFormLife<{ saved?: Saved }>({
    title: () => (isOfTemplate ? templateTitles() : steps.titles())[isNew ? 0 : 1],
    place: steps.place,
    buttonText: () => (isNew && !isOfTemplate ? (steps.createText?.() ?? '') : steps.saveText()),
    isReady: () => content.isReady.value,
    isChanged,
    draft,
    keepsDraft,
    async save() {
      if (isOfTemplate) return (await saveAsTemplate()) && {}
      const saved = await steps.save(content.hasConflict.value)
      return saved && { saved }
    },
    done: ({ saved }) => (saved ? showSaved(saved) : leave()),
  })
  onScopeDispose(() => intent?.reject('cancel'))
  // What other apps share goes into the open form.
  intentHandler.bindUploadApi(() => (content.isReady.value ? steps.files.uploadApi.value : undefined))

  return {
    ...content,
    isNew,
    isOfTemplate,
    draft,
    template,
    templateKind: kind,
    quorlID: computed(quorlID),
    hasTemplates: () =>
      keepsDraft() && (templates.templatesEnabled(kind.value!, quorlID()) || Boolean(content.reopened.value)),
    saveAsTemplate: () => draft.inTurn(saveAsTemplate),
    deleteDraft,
    submit,
    busy,
    leave,
  } satisfies TemplatedForm & Record<string, unknown>
}
