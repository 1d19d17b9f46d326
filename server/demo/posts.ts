import type { PostKind } from '../../api/posts.ts'

/** A post or a comment. Texts are markup; people go by their logins, "@login" in a text mentions somebody. */
export interface DemoComment {
  by: string
  /** After the post, or after the comment that it answers. */
  hoursLater: number
  text: string
  files?: string[]
  reactions?: Record<string, number>
  replies?: DemoComment[]
}

export interface DemoPost {
  /** News, where it says nothing else. */
  kind?: PostKind
  /** What posts of this kind have of their own. */
  options?: object
  /** The place of the house in the list of houses. */
  house: number
  by: string
  hoursAgo: number
  title: string
  text: string
  /** Names of departments; without any it is for everybody. */
  groups?: string[]
  tags?: string
  /** Values by the names of the quorl's own fields; in a text "{name}" stands for the field's ID. */
  meta?: Record<string, string>
  files?: string[]
  comments?: DemoComment[]
  isClosed?: boolean
}

export const posts: DemoPost[] = [
  {
    house: 0,
    by: 'manager',
    hoursAgo: 24 * 40,
    title: 'House rules for the staff car park',
    text: '<p>Spaces 1 to 20 belong to our guests. Please use the upper deck, also at night.</p><p>More for everybody:</p><p><img class="datatable" src="/placeholder.php?c|%25title,{Contact}&amp;h|Post,Contact&amp;f|{Meant for}:All staff" /></p>',
    tags: 'car park',
    meta: { 'Meant for': 'All staff', Contact: 'Hotel manager' },
    isClosed: true,
    comments: [{ by: 'technician', hoursLater: 30, text: '<p>The barrier opens with your badge now.</p>' }],
  },
  {
    house: 0,
    by: 'manager',
    hoursAgo: 24 * 9,
    title: 'Fire drill on Thursday at 10:00',
    text: `<p>Everybody takes part. <b>Leave by the nearest stairs</b> and meet at the car park.</p>
      <table class="frames"><tr><th>Floor</th><th>Stairs</th></tr><tr><td>1 to 3</td><td>North</td></tr><tr><td>4 to 6</td><td>South</td></tr></table>
      <p>Questions: call <a href="tel:+4420555010">020 555 010</a>, or read <a href="https://www.example.org/fire-safety">the safety page</a>.</p>`,
    tags: 'safety,training',
    meta: { 'Meant for': 'All staff', Contact: 'Technical service, 010' },
    files: ['Fire drill.pdf'],
    comments: [
      {
        by: 'reception',
        hoursLater: 3,
        text: '<p>Who stays at the front desk?</p>',
        replies: [
          {
            by: 'manager',
            hoursLater: 1,
            text: '<p>@reception nobody. The night porter watches the phones from outside.</p>',
          },
        ],
      },
    ],
  },
  {
    house: 0,
    by: 'housekeeping',
    hoursAgo: 50,
    title: 'New trolleys on the third floor',
    text: '<p>They stand by the service lift. The brake is the <i>red</i> pedal.</p><ol><li>Press it down.</li><li>Check that the trolley stands.</li><li>Only then let go.</li></ol>',
    groups: ['Housekeeping', 'Technical service'],
    files: ['corridor, third floor.jpg', 'lift noise.mp4'],
    comments: [
      {
        by: 'technician',
        hoursLater: 2,
        text: '<p>I put oil on the wheels. No more squeaking.</p>',
        reactions: { housekeeping: 1, admin: 3 },
      },
    ],
  },
  {
    house: 0,
    by: 'reception',
    hoursAgo: 20,
    title: 'The tap in 214 drips again',
    text: '<p>The guest stays until Sunday and sleeps lightly. Please look at it before the evening.</p>',
    tags: 'urgent',
    files: ['tap in 214.jpg'],
    comments: [
      {
        by: 'technician',
        hoursLater: 1,
        text: '<p>On my way. @reception is the guest in?</p>',
        reactions: { reception: 1, manager: 1 },
        replies: [
          { by: 'reception', hoursLater: 0.2, text: '<p>She is at the pool until noon.</p>', files: ['pool.jpg'] },
          {
            by: 'technician',
            hoursLater: 1.5,
            text: '<p>Done, a new seal. 👍</p>',
            reactions: { reception: 5, manager: 2, admin: 1 },
          },
        ],
      },
      { by: 'manager', hoursLater: 4, text: '<p>Thank you both. I sent her a fruit basket.</p>' },
      { by: 'housekeeping', hoursLater: 5, text: '<p>The towels below the sink are changed too.</p>' },
      { by: 'admin', hoursLater: 6, text: '<p>Should we check the other taps on this floor?</p>' },
      { by: 'technician', hoursLater: 7, text: '<p>@admin yes, I put it on my list for next week.</p>' },
    ],
  },
  {
    house: 0,
    by: 'manager',
    hoursAgo: 5,
    title: 'Breakfast moves to the winter garden',
    text: '<p>From Monday on, 6:30 to 10:30. The restaurant gets a new floor and opens again in two weeks.</p><p><a href="#!/user?groupID=1">Ask us</a> whatever guests want to know.</p>',
    files: ['breakfast.jpg', 'Shuttle times.txt'],
    comments: [{ by: 'housekeeping', hoursLater: 1, text: '<p>Do the vases go there as well?</p>' }],
  },
  {
    house: 0,
    by: 'technician',
    hoursAgo: 70,
    title: `<script>alert(1)</script><img src=x onerror=alert(2)> Donaudampfschifffahrtsgesellschaftskapitänskajüte "quoted" & 'more'`,
    text: '<p>Names like this one come from booking systems. They show as they are.</p>',
    files: ['"><img src=x onerror=alert(1)>.svg'],
    comments: [
      {
        by: 'reception',
        hoursLater: 0.5,
        text: '<p>&lt;b onmouseover="alert(1)"&gt;not bold&lt;/b&gt; and javascript:alert(1)</p>',
      },
    ],
  },
  {
    kind: 'handover',
    house: 0,
    by: 'reception',
    hoursAgo: 7,
    title: 'Family Berglund arrives late, at 23:40',
    text: '<p>Mrs Berglund writes to us from the airport. The kitchen closes at 22:30: please ask for a cold supper for two, and put a baby cot into 305.</p>',
    groups: ['Housekeeping', 'Reception'],
    comments: [
      { by: 'housekeeping', hoursLater: 1, text: '<p>The cot is in the room.</p>', reactions: { reception: 5 } },
    ],
  },
  {
    kind: 'idea',
    house: 0,
    by: 'housekeeping',
    hoursAgo: 24 * 12,
    title: 'A tray for shoes at the staff entrance',
    text: '<p>When it snows we carry half of the car park into the corridor.</p>',
    options: { currentStatus: 'blue' },
    comments: [
      { by: 'technician', hoursLater: 4, text: '<p>I have two in the cellar. 👍</p>', reactions: { housekeeping: 5 } },
      { by: 'manager', hoursLater: 20, text: '<p>Good idea, please put them up.</p>' },
    ],
  },
  {
    kind: 'idea',
    house: 0,
    by: 'reception',
    hoursAgo: 50,
    title: 'Umbrellas for guests beside the front door',
    text: '<p>Twenty with our name on them. Most come back, and the others are good advertising.</p>',
    comments: [{ by: 'housekeeping', hoursLater: 3, text: '<p>And a rack to dry them, please.</p>' }],
  },
  {
    house: 1,
    by: 'manager',
    hoursAgo: 30,
    title: 'Betriebsfest am Freitag',
    text: '<p>Ab 18 Uhr im Garten. Bringt eure Familien mit! Wer einen Salat macht, schreibt es hier darunter.</p>',
    comments: [
      { by: 'admin', hoursLater: 2, text: '<p>Ich bringe <b>Kartoffelsalat</b> mit.</p>', reactions: { manager: 2 } },
    ],
  },
  {
    house: 2,
    by: 'headoffice',
    hoursAgo: 26,
    title: 'Budget talks begin next week',
    text: '<p>Please send your figures until Friday noon.</p>',
    groups: ['Finance'],
  },
]
