import { getTypeName } from '@/core/org/entryTypes.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { ucfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import { selectFilterField, type FilterField } from '@/ui/list/filterFields.ts'
import type { ShownList } from '@/ui/list/listDescription.ts'
import type { Badge } from '@/ui/badges.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { PostKind, PostRecord } from '@api/posts/posts.ts'
import { ideaCategories } from './ideaCategories.ts'
import { categoryChoices, ideaMenu } from './ideaList.ts'
import { ideaBadge, ideaStates } from './ideaStates.ts'

/** Texts, filters and menu items of one kind of post. What the server needs, too, is in api/posts/posts.ts. */
export interface PostDescription {
  title: string
  formTitles: [create: string, change: string]
  /** Texts for selecting who can read a post. */
  audienceTexts: {
    question: string
    /** The option for selected readers only. */
    onlySelected: string
    /** Label of the field that selects them. */
    recipients: string
  }
  /** The question before deleting a post. */
  deletion: string
  /** Sort orders of the list, the default first. */
  sorts: FieldOption<string>[]
  filters?: FilterField[]
  /** Name of the filter parameter for a person. */
  person?: string
  /** Additional menu items for the list. */
  menu?: (list: ShownList) => MoreItem[]
  /** Additional badges in each row. */
  marks?: (post: PostRecord) => Badge[]
}

const news = (): PostDescription => ({
  title: lang.t('News', 'header'),
  formTitles: [lang.t('New news', 'news'), lang.t('Edit news', 'news')],
  audienceTexts: {
    question: lang.t('Who is it for?', 'news'),
    onlySelected: lang.t('Some groups', 'news'),
    recipients: lang.t('Which groups?', 'news'),
  },
  deletion: lang.t('Really delete this news for EVERYONE?', 'news'),
  sorts: [
    { value: 'lastAction', label: lang.t('Last action', 'news') },
    { value: 'createTime', label: lang.t('Created at', 'news') },
    { value: 'unreadFirst', label: lang.t('Unread first', 'news') },
  ],
})

const idea = (): PostDescription => ({
  title: lang.t('Ideas', 'header'),
  formTitles: [lang.t('New idea', 'ideas'), lang.t('Edit idea', 'ideas')],
  audienceTexts: {
    question: lang.t('Who is it for?', 'news'),
    onlySelected: lang.t('Some people', 'news'),
    recipients: lang.t('Which people?', 'news'),
  },
  deletion: lang.t('Really delete this idea for EVERYONE?', 'ideas'),
  sorts: [
    { value: 'lastAction', label: lang.t('Last action', 'news') },
    { value: 'state', label: lang.t('State', 'ideas') },
    { value: 'chronologically', label: lang.t('Created at', 'news') },
    { value: 'comments', label: lang.t('Comments', 'comments') },
  ],
  filters: [
    selectFilterField({
      name: 'state',
      label: lang.t('State', 'ideas'),
      options: [{ value: '', label: lang.t('All', 'tasks') }, ...ideaStates()],
    }),
    {
      ...selectFilterField({
        name: 'categoryID',
        label: lang.t('Category', 'tasks'),
        options: categoryChoices,
        folded: true,
      }),
      isReadable: ideaCategories.isChoosable,
    },
  ],
  person: 'otherUserID',
  menu: ideaMenu,
  marks: ({ currentStatus }) => [ideaBadge(currentStatus)],
})

function handover(): PostDescription {
  // Hotels may have their own name for handovers.
  const wording = { '%type': ucfirst(getTypeName('handover')) }
  return {
    title: ucfirst(currentGlobals.value?.wording?.handovers || lang.t('Handovers', 'header')),
    formTitles: [lang.t('New %type', 'handover', wording), lang.t('Edit %type', 'handover', wording)],
    audienceTexts: {
      question: lang.t('Who can read it?', 'news'),
      onlySelected: lang.t('Recipients only', 'news'),
      recipients: lang.t('Who is it for?', 'news'),
    },
    deletion: lang.t('Really delete this handover for EVERYONE?', 'handover'),
    sorts: news().sorts,
  }
}

export const postKinds: Record<PostKind, () => PostDescription> = { news, handover, idea }
