import { quorls } from '@/core/quorls.ts'
import { jsonToRecipients } from '@/core/recipients.ts'
import { rights } from '@/core/rights.ts'
import { formFiles } from '@/entries/form/formFiles.ts'
import { formOpening, givenToForm } from '@/entries/form/formOpening.ts'
import { hasValue } from '@/core/text.ts'
import { useReadersHint } from '@/entries/form/useReadersHint.ts'
import { useForm } from '@/ui/inputs/useForm.ts'
import type { Id } from '@api/common.ts'
import { areaInfo } from '@api/entryTypes.ts'
import { postRules, wordsOfPost, type PostKind, type SavePostAnswer } from '@api/posts.ts'
import type { TemplateRecord } from '@api/templates.ts'
import { computed, ref, shallowRef } from 'vue'
import { ideaCategories } from '../ideaCategories.ts'
import { postFields } from './postFields.ts'
import { isForSome, newPostForm, type PostForm } from './postForm.ts'

/** What the form of a post is about, and what stands in it. */
export function postFormState(kind: PostKind) {
  const given = givenToForm()
  const opened = formOpening<SavePostAnswer>(given)
  /** The post that is changed. */
  const changedID: Id | undefined = given.id ?? given[`${kind}ID`]
  const { path } = wordsOfPost(kind)
  const { rights: modules, lock } = areaInfo(kind)
  const quorlID = ref<Id>(opened.quorlID ?? '')
  const files = formFiles(`${path}/attachement`, () => ({ quorlID: quorlID.value }))

  const may = (action: string) => rights.hasAccess(quorlID.value, modules[0]!, action)
  const categories = computed(() => (kind === 'idea' ? ideaCategories.of(quorlID.value) : []))
  const readersHint = ref('')
  const form = useForm<PostForm>(newPostForm(), values =>
    postFields(values, {
      kind,
      quorlID: quorlID.value,
      lock,
      mayHide: may('private'),
      mayPrepare: may('prepare'),
      isNew: !changedID,
      hasFiles: files.uploadApi.value.uploaded.some(({ hidden }) => !hasValue(hidden)),
      readersHint: readersHint.value,
      categories: categories.value.map(({ name }) => name),
    }),
  )
  useReadersHint(path, readersHint, () => isForSome(form.values.public) && { quorlID: quorlID.value })

  return {
    kind,
    opened,
    changedID,
    quorlID,
    quorlName: computed(() => quorls.getName(quorlID.value)),
    template: shallowRef<TemplateRecord>(),
    files,
    form,
    categories,
    /** The only one to whom somebody set out to write. */
    recipient: given.userID ? jsonToRecipients({ user: [given.userID] }, { quorlID: quorlID.value }) : [],
    /** Nobody writes to some people alone who may not. */
    audienceFor(wish: PostForm['public']): PostForm['public'] {
      const { usualAudience } = postRules[kind]
      if (changedID || may('private') || (wish >= 0 && usualAudience !== 2)) return wish
      return usualAudience
    },
  }
}

export type PostFormState = ReturnType<typeof postFormState>
