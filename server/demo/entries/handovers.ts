/*
 * Supplies sample handovers between shifts and departments for houses 0 and 1, as plain data in
 * the shape of `DemoPost`. The helper adds the kind, so that entries hold only what differs. Times
 * are relative: `hoursAgo` places the post, and `hoursLater` places what happened after it, such
 * as comments, messages of a guest or actions of a partner. Other data is linked by text, not by
 * ID: people by first name, departments by the name they have in their house, tasks by title and
 * the checklist by its key. Such links have to be kept in step by hand when one side is renamed.
 */
import type { DemoPost } from './demoPost.ts'

/**
 * Sets the kind in one place, because a `DemoPost` without a kind counts as news and would not
 * appear as a handover. `Omit` makes the compiler reject a `kind` in the literals below. This
 * matters because `post` is spread after the default and would otherwise override it. handover({
 * house: 0, by: 'Maya', ... }) returns the same fields plus kind: 'handover'. The object is new,
 * but the spread is shallow, so nested values such as `comments` and `guest` are shared with the
 * argument.
 */
const handover = (post: Omit<DemoPost, 'kind'>): DemoPost => ({ kind: 'handover', ...post })

/**
 * The order is not chronological; only `hoursAgo` decides the time. Each `hoursLater` has to stay
 * below the `hoursAgo` of its post: the guest's last message comes 6.7 hours after a post that is
 * 7 hours old, so it is about 18 minutes old. Clock times in texts, such as 23:40, are fixed and
 * do not move along. Groups use the language of the house, "Reception" in house 0 and "Empfang" in
 * house 1. An entry in `done` repeats the `action` of one that the partner offers, as "thank" does
 * for the hotel review.
 */
export const handovers: DemoPost[] = [
  handover({
    house: 0,
    by: 'Maya',
    hoursAgo: 7,
    title: 'Family Berglund arrives late, at 23:40',
    text: '<p>Mrs Berglund writes to us from the airport. The kitchen closes at 22:30: please ask for a cold supper for two, and put a baby cot into 305.</p>',
    groups: ['Housekeeping', 'Reception', 'Management'],
    comments: [
      { by: 'Rosa', hoursLater: 1, text: '<p>The cot is in the room.</p>', reactions: { thanks: 'Maya' } },
      { by: 'Samuel', hoursLater: 2, text: '<p>The supper stands in the small fridge, with their name on it.</p>' },
    ],
    checklist: 'lateArrival',
    origins: ['Air conditioning is loud'],
    followUps: ['Two more pillows'],
    guest: {
      name: 'Ingrid Berglund',
      address: 'berglund',
      messages: [
        { hoursLater: 0.1, text: 'Hello, our flight is late. We will be with you at about 23:40. Is that all right?' },
        {
          by: 'Maya',
          hoursLater: 0.2,
          text: 'Good evening, Mrs Berglund. Of course: somebody is at the front desk all night. Room 305 waits for you.',
        },
        { hoursLater: 6.7, text: 'Thank you! Could we still get something small to eat when we arrive?' },
      ],
    },
  }),
  handover({
    house: 0,
    by: 'Camille',
    hoursAgo: 6,
    title: 'Review: “Lovely people, moody lift”',
    text: `<p><img src="/images/api/reviewPartner/stars-3.svg" width="120" height="24" alt="3 of 5"></p>
      <p>Everybody was so kind to us, and the breakfast is the best on this coast. But the lift stood still twice, once with us inside.</p>
      <p>H. Whitmore, stayed for two nights</p>`,
    groups: ['Reception', 'Management', 'Technical service'],
    followUps: ['Lift stops between floors'],
    partner: {
      apiType: 'reviewPartner',
      reference: 'review-20417',
      actions: [
        {
          action: 'answer',
          label: 'Answer',
          actionType: 'primary',
          fields: [
            { field: 'answer', type: 'text', label: 'Answer, for everybody to read' },
            { name: 'language', type: 'hidden', value: 'en' },
          ],
        },
        { action: 'thank', label: 'Say thank you', actionType: 'default' },
        {
          action: 'report',
          label: 'Report it',
          actionType: 'error',
          fields: [
            {
              name: 'reason',
              type: 'select',
              label: 'What is wrong with it?',
              meta: {
                options: [
                  { value: 'notOurs', label: 'It is about another hotel' },
                  { value: 'offensive', label: 'It offends somebody' },
                ],
              },
            },
            { name: 'note', type: 'string', label: 'Note', optional: true },
          ],
        },
      ],
      done: [
        {
          by: 'Camille',
          hoursLater: 1,
          action: 'thank',
          result: '<p>H. Whitmore has been thanked in the name of the hotel.</p>',
        },
      ],
    },
  }),
  handover({
    house: 0,
    by: 'Samuel',
    hoursAgo: 3,
    title: 'Night shift: quiet, three things left',
    text: '<ul><li>112 has paid in cash; the receipt lies in the till.</li><li>The alarm of the cold store rang once. The door was ajar, the temperature is fine.</li><li>Taxi for 122 is ordered.</li></ul>',
    groups: ['Reception', 'Management'],
    comments: [
      { by: 'Diego', hoursLater: 0.7, text: '<p>Thanks, Samuel. Sleep well!</p>', reactions: { like: 'Samuel' } },
    ],
  }),
  handover({
    house: 0,
    by: 'Yuki',
    hoursAgo: 25,
    title: 'Late shift: 606 is still out of order',
    text: '<p>The painter needs one more day. I moved Mr Castelnau to 610, he is fine with it and gets breakfast for free.</p><p>Two parcels for the wedding stand in the luggage room.</p>',
    groups: ['Reception', 'Housekeeping'],
    comments: [
      { by: 'Teresa', hoursLater: 1, text: '<p>610 has fresh flowers from us.</p>', reactions: { love: 'Yuki Edith' } },
    ],
  }),
  handover({
    house: 0,
    by: 'Priya',
    hoursAgo: 29,
    title: 'Kitchen: what is short',
    text: '<ul><li>Oat milk: three litres left, the next delivery comes tomorrow.</li><li>No sea bass. Offer the cod instead.</li><li>The left oven heats 10 degrees too much; Nikos knows.</li></ul>',
    groups: ['Kitchen', 'Restaurant and bar'],
    comments: [
      {
        by: 'Emre',
        hoursLater: 2,
        text: '<p>Cod went very well at lunch, by the way.</p>',
        reactions: { like: 'Priya Marco' },
      },
    ],
  }),
  handover({
    house: 0,
    by: 'Diego',
    hoursAgo: 52,
    title: 'Early shift: the coach comes an hour earlier',
    text: '<p>The guide called: 14:00 instead of 15:00. Rooms on floor 2 first, please.</p>',
    groups: ['Reception', 'Housekeeping'],
    comments: [
      {
        by: 'Rosa',
        hoursLater: 0.5,
        text: '<p>We start there. All done by 13:30.</p>',
        reactions: { thanks: 'Diego Maya' },
      },
    ],
  }),
  handover({
    house: 0,
    by: 'Camille',
    hoursAgo: 75,
    title: 'Restaurant: table 12 celebrates',
    text: '<p>Mr and Mrs Oyelaran, married for fifty years. Joy makes a small cake, Mateo has a bottle ready. Please don’t sing too early.</p>',
    groups: ['Restaurant and bar', 'Kitchen', 'Management'],
    comments: [
      {
        by: 'Mateo',
        hoursLater: 6,
        text: '<p>They danced between the tables. Best evening this month.</p>',
        reactions: { love: 'Camille Joy Aisling Emre' },
      },
    ],
  }),
  handover({
    house: 1,
    by: 'Lena',
    hoursAgo: 6,
    title: 'Frühdienst: Reisegruppe mit 28 Gästen',
    text: '<p>Die Gruppe kommt gegen 16 Uhr. Die Schlüsselkarten liegen sortiert im zweiten Fach. Zwei Gäste essen vegan, die Küche weiß Bescheid.</p>',
    groups: ['Empfang', 'Etage', 'Restaurant'],
    comments: [
      {
        by: 'Minh',
        hoursLater: 1,
        text: '<p>Danke! Der Bus darf im Hof stehen, ich habe Fiete gefragt.</p>',
        reactions: { like: 'Lena' },
      },
    ],
  }),
  handover({
    house: 1,
    by: 'Jonas',
    hoursAgo: 28,
    title: 'Nachtdienst: Lärm in der vierten Etage',
    text: '<p>In 409 wurde bis ein Uhr gefeiert. Ich war zweimal dort, danach war Ruhe. Frau Seibold aus 411 hat sich beschwert: bitte beim Frühstück nachfragen, wie es ihr geht.</p>',
    groups: ['Empfang', 'Restaurant', 'Direktion'],
    comments: [
      {
        by: 'Sophie',
        hoursLater: 7,
        text: '<p>Sie hat gelacht und noch ein zweites Stück Kuchen genommen. Alles gut.</p>',
        reactions: { thanks: 'Jonas Lena' },
      },
    ],
  }),
  handover({
    house: 0,
    by: 'Nikos',
    hoursAgo: 31,
    title: 'Boiler 2 rests until Thursday',
    text: '<p>Boiler 1 carries the house alone. If the showers on floor 6 stay cold for longer than a minute, call me.</p>',
    groups: ['Technical service', 'Reception'],
    comments: [{ by: 'Huw', hoursLater: 3, text: '<p>I had a look at six: warm after 20 seconds.</p>' }],
  }),
  handover({
    house: 1,
    by: 'Fiete',
    hoursAgo: 34,
    title: 'Aufzug: Wartung am Donnerstag',
    text: '<p>Von 13 bis 15 Uhr steht er. Gepäck bitte über den Wirtschaftsaufzug.</p>',
    groups: ['Technik', 'Empfang', 'Etage'],
    comments: [{ by: 'Halina', hoursLater: 2, text: '<p>Gut, dann kommt die Wäsche schon am Vormittag.</p>' }],
  }),
]
