import { itemsOfPeople } from '@/core/people/recipients.ts'
import { rights } from '@/core/house/rights.ts'
import { roomLocations } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { givenToForm } from '@/entries/form/formOpening.ts'
import { useEntryForm } from '@/entries/form/useEntryForm.ts'
import { usualTemplate } from '@/entries/form/useFormContent.ts'
import { useReadersHint } from '@/ui/people/useReadersHint.ts'
import type { Id } from '@api/common.ts'
import { areaInfo } from '@api/house/entryTypes.ts'
import {
  postRules,
  wordsOfPost,
  type PostAnswer,
  type PostAudience,
  type PostKind,
  type PostRecord,
} from '@api/posts/posts.ts'
import { ref, watch } from 'vue'
import { editUrl } from '../formUrls.ts'
import { ideaCategories } from '../ideaCategories.ts'
import { postKinds } from '../postKinds.ts'
import { postFields, type FieldContext } from './postFields.ts'
import { isForSome, newPostForm, unusedTimes, type PostForm } from './postForm.ts'
import { endFromTemplate, fromPost, savePath, templateEnd, toRequest } from './postRequest.ts'
import { usedTags } from '@/entries/usedTags.ts'

/** With what she may change of it. */
type WrittenPost = PostRecord & Pick<FieldContext, 'onlyMends'>

/** Writing and changing news, handovers and ideas. */
export function usePostForm(kind: PostKind) {
  const given = givenToForm()
  const changed: Id | undefined = given.id ?? given[`${kind}ID`]
  /** The only one to whom somebody set out to write. */
  const recipientList = itemsOfPeople({ user: given.userID ? [given.userID] : [] })
  const { path, hasCategory } = wordsOfPost(kind)
  const { rights: modules, lock } = areaInfo(kind)
  const may = (action: string, quorlID: Id) => rights.hasAccess(quorlID, modules[0]!, action)
  const readersHint = ref('')
  const tags = usedTags(path)

  /** Nobody writes to some people alone who may not. */
  function audienceFor(wish: PostAudience, quorlID: Id): PostAudience {
    const { usualAudience } = postRules[kind]
    if (changed || may('private', quorlID) || (wish >= 0 && usualAudience !== 2)) return wish
    return usualAudience
  }

  const post = useEntryForm<PostForm, WrittenPost, PostAnswer>({
    word: () => kind,
    lockedAs: kind,
    templateKind: () => kind,
    filesPath: `${path}/attachement`,
    titles: () => postKinds[kind]().formTitles,
    changed,
    empty: newPostForm(),

    fields: (values, { quorlID: { value: quorlID }, files, entry, opened }) =>
      postFields(values, {
        kind,
        quorlID,
        lock,
        mayHide: may('private', quorlID),
        // What is made from a template comes out when it is sent.
        mayPrepare: may('prepare', quorlID) && !opened.editTemplateID && !opened.createTemplate,
        onlyMends: Boolean(changed && entry.value?.onlyMends),
        isNew: !changed,
        endsOn: changed ? entry.value?.deactivateOn : undefined,
        hasFiles: files.areShown(),
        readersHint: readersHint.value,
        categories: hasCategory ? ideaCategories.of(quorlID).map(({ name }) => name) : [],
        usedTags: tags,
      }),

    async begin({ opened: { locationID, locExtra, words, text }, form, quorlID }) {
      form.fill({ recipientList })
      if (locationID) await roomLocations.ready().catch(() => undefined)
      // Posts have no place of their own, so the title begins with it.
      const place = locExtra ?? (locationID && roomLocations.find(locationID)?.name)
      const title = [place, words].filter(Boolean).join(': ')
      // What names its readers anyway is mostly for them alone.
      const { needsPeople, usualAudience } = postRules[kind]
      const audience = audienceFor(needsPeople ? usualAudience : -1, quorlID.value)
      form.fill({ public: audience, ...(title && { title }), ...(text && { text }) })
    },

    read: (ID, background) =>
      ajax(`${path}.json/${ID}`, { quiet: true, params: background ? { background } : {} }).get<PostAnswer>(),
    stored: ID => ajax(`${path}.json/${ID}`).getStored<PostAnswer>(),
    entryIn({ [kind]: entry, attachements = [], currentUserRights: may }) {
      return {
        entry: { ...entry!, onlyMends: may?.close === false },
        files: { ...entry!, attachements },
        savedTime: entry!.lastChange,
      }
    },
    async valuesOf(entry, { as, options }, { quorlID }) {
      if (hasCategory) await ideaCategories.readyWith(entry.categoryID).catch(() => undefined)
      const found: PostForm = {
        ...fromPost(entry, ideaCategories.nameOf(entry.categoryID)),
        ...(as === 'draft' ? {} : endFromTemplate(options)),
        ...options.tmFields,
      }
      const isLate = !changed && found.publishTime === 'datetime' && Number(found.createTime) * 1000 <= Date.now()
      // A template may come from another hotel.
      const place = as === 'template' ? quorlID.value : entry.quorlID
      const isOffered = as !== 'template' || ideaCategories.of(place).some(({ name }) => name === found.categoryName)
      return {
        ...found,
        ...(!isOffered && { categoryName: null }),
        public: audienceFor(found.public, place),
        ...(isLate && { publishTime: 'now', createTime: newPostForm().createTime }),
        // A draft may be about somebody else than the way here.
        ...(recipientList.length && as === 'template' && { recipientList }),
      }
    },

    topics: () => [
      { leads: ['public'], rest: ['recipientList', 'additionalReaders'] },
      { leads: ['publishTime', 'createTime'] },
      { leads: ['deactivate', 'deactivateOn', 'deactivateActivity', 'deactivateDays', 'deactivateHours'] },
    ],
    workedOut: unusedTimes,
    editUrl: ({ ID }) => editUrl(kind, ID),
    request: (values, saving) => ({
      path: savePath(kind, saving.changed),
      body: toRequest(values, {
        ...saving,
        kind,
        templateID: saving.templateID ?? usualTemplate(kind, saving.quorlID),
        isCopy: Boolean(changed),
        timezone: hotelTimezone(),
      }),
    }),
    options(values, role, { deactivate, deactivateOn, deactivateActivity, deactivateTime }) {
      const { public: audience, publishTime, createTime, notifies, tellsChange } = values
      return {
        deactivate,
        deactivateOn,
        deactivateActivity,
        deactivateTime,
        ...(role === 'draft'
          ? { tmFields: { public: audience, publishTime, createTime, notifies, tellsChange } }
          : { tmFields: { public: audience, notifies }, ...templateEnd(values) }),
      }
    },
  })

  const { form, quorlID } = post
  // Somebody may have renamed the chosen one.
  if (hasCategory) watch(form.refusal, refusal => refusal && void ideaCategories.refresh())
  useReadersHint(path, readersHint, () => isForSome(form.values.public) && { quorlID: quorlID.value })
  return { ...post, kind }
}

export type PostFormApi = ReturnType<typeof usePostForm>
