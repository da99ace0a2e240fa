/*
 * Drives search from the outside: pages, projects and files are made through the backend's
 * channels, and the titles or excerpts that a query gives back are compared. Each test has a
 * backend of its own, which the helpers reach through a shared variable, so they work only inside
 * a running test. The text of attached files gets into the index some time after the call, hence
 * the polling. To imitate a store from before, tests empty index tables, run a migration step by
 * hand and let the words be entered anew.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { utils, write } from '@e965/xlsx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PayloadOf } from '../../shared/channels/channel'
import type { SearchHit, searchChannels } from '../../shared/channels/search'
import { BlobFiles } from '../blobs/blob-files'
import { migrations } from '../store/migrations'
import { startTestBackend, type TestBackend } from '../testing'
import { renewWords } from './renew-words'

type Query = PayloadOf<(typeof searchChannels)['search:query']>

/**
 * Two of its text lines end in a hyphen within a word. Below they are looked for as Wolfsberger,
 * where the hyphen goes, and as north-west, where it belongs to the word.
 */
const PDF = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Contents 4 0 R
  /Resources <</Font <</F1 5 0 R>>>>>> endobj
4 0 obj <</Length 103>> stream
BT /F1 12 Tf 20 100 Td (Kazan ticket) Tj 0 -20 Td (Wolfs-) Tj 0 -20 Td (berger, north-) Tj 0 -20 Td (west) Tj ET
endstream endobj
5 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>`

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

// Each a minute newer than the one before.
function add(title: string, body = '', fields: object = {}): string {
  // Moved before each item, so that no two have the same time and an order by time is definite.
  app.clock.pass(60_000)
  const page = { type: 'note' as const, project_id: app.projectId, prepend_note_date: false }
  // The fields come last, so a test can replace the type or the project that is set above.
  return app.invoke('items:create', { ...page, title, body, ...fields }).id
}

function find(query: string, options: Partial<Query> = {}): Promise<SearchHit[]> {
  const payload = { query, scope: 'all', sort: 'relevance', limit: 30, ...options } as const
  // Wrapped, so that callers can await the answer whether it comes at once or as a promise.
  return Promise.resolve(app.invoke('search:query', payload))
}

async function titles(query: string, options?: Partial<Query>): Promise<string[]> {
  // The order of the hits is kept, so comparing these lists checks the ranking, too.
  return (await find(query, options)).map(({ title }) => title)
}

// Each row is a name, a query and whether it finds the one page below. The rows that find nothing
// are close misses: 1/3 fails though 1/2 and a 3 both stand in the text, ivan@ru though both its
// words do. A single letter counts at the start of a title word, as in Аренда, but not in the
// text, where д begins договору.
it.each([
  ['the beginning of a word', 'догов', true],
  ['capitals', 'ДОГОВОР', true],
  ['ё for е', 'отчёт', true],
  ['all of several words, in title and text', 'аренда договора', true],
  ['a word with signs inside', 'ivan@mail.ru', true],
  ['the same signs around other words', 'ivan@ru', false],
  ['the middle of a word', 'говор', false],
  ['one word of two', 'договора покупка', false],
  ['what is language to the index', 'договора" OR "x* NOT', false],
  ['signs alone', '*"(', false],
  ['a letter alone, of the text', 'д', false],
  ['a letter alone, of the title', 'а', true],
  ['a letter beside a word', 'я договора', true],
  ['a letter with signs of its own', 'c++', true],
  ['the same signs at another letter', 'f++', false],
  ['another form of a word with a hyphen', 'бизнес-плана', true],
  ['letters without their marks', 'zoe muller lodz', true],
  ['letters with their marks', 'ZOË łódź', true],
  ['another form of a word with marks', 'cafes', true],
  ['и for й', 'заиму', false],
  ['a fraction', '1/2', true],
  ['another fraction', '1/3', false],
  ['figures that stand lower', 'h2so4', true],
])('finds by %s: %s', async (_name, query, isFound) => {
  add(
    'Аренда',
    `<p>Отчет по <b>дого</b>вору: два договора, ivan@mail.ru, на C++, бизнес-план</p>
     <p>Zoë Müller, Łódź, café, по займу</p><p>1/2 л, 3 л, H₂SO₄</p>`,
  )
  expect(await titles(query)).toEqual(isFound ? ['Аренда'] : [])
})

it('finds the page that a part of another one has gone to, and no other with the same name', async () => {
  const note = (name: string) => `<p data-anchor-id="${name}">сноска</p>`
  // This page holds only the links. The anchors they lead to stand in other pages.
  const from = add('Отчёт', '<p><a href="#footnote1">1</a><a href="#k3xw5">2</a></p>')
  const whereIs = (anchorId: string) => app.invoke('search:anchor', { itemId: from, anchorId })
  add('Чужой', note('footnote1'))
  add('Ещё чужой', note('footnote1'))
  expect(await whereIs('footnote1')).toBeNull()
  // The source_item_id ties this page to the one with the link, so its footnote1 wins over the two
  // in pages that have nothing to do with it.
  const made = add('Глава', note('footnote1'), { source_item_id: from })
  expect(await whereIs('footnote1')).toBe(made)
  // No source is named here, yet the page is the answer: k3xw5 stands in this one alone, while
  // footnote1 stood in two foreign ones.
  const other = add('Другая', note('k3xw5'))
  expect(await whereIs('k3xw5')).toBe(other)

  // A copied chapter isn't the one that was deleted with its page.
  const left = (text: string) =>
    app.invoke('items:update', { id: from, body: `<h2 data-anchor-id="k3xw5">${text}</h2>` })
  // Now the page itself holds the anchor, with text. Once it is deleted the answer is null,
  // although another page has the same anchor.
  left('Сроки')
  app.invoke('items:delete', { id: from })
  expect(await whereIs('k3xw5')).toBeNull()
  app.invoke('items:trash-restore', { id: from })
  // An empty heading is no chapter that could have been lost, so after the deletion the other page
  // is the answer again.
  left('')
  app.invoke('items:delete', { id: from })
  expect(await whereIs('k3xw5')).toBe(other)
})

it('finds words that hold signs which nobody types, also those that were there before', async () => {
  const stress = '\u0301'
  // Only the body is decomposed: there й becomes и with a mark of its own, while the soft hyphens
  // stay as they are.
  add(`Пу${stress}шкин`, `<p>Старый до\u00adго\u00adвор и йод, за${stress}мок</p>`.normalize('NFD'))
  const found = async () => {
    const hits = await Promise.all(['пушкин', 'договора', 'замок', 'йод'].map(word => find(word)))
    // Null stands for a match in the title, undefined for a word that found nothing, so the two
    // can't be mixed up in the comparison.
    return hits.map(([hit]) => (hit && 'excerpt' in hit ? hit.excerpt : undefined))
  }
  // As it stands there, where the page will look for it.
  const shown = [
    null,
    `Старый [[до\u00adго\u00adвор]] и йод, за${stress}мок`.normalize('NFD'),
    `Старый до\u00adго\u00adвор и йод, [[за${stress}мок]]`.normalize('NFD'),
    `Старый до\u00adго\u00adвор и [[йод]], за${stress}мок`.normalize('NFD'),
  ]
  expect(await found()).toEqual(shown)
  const itemId = add('Опись')
  const bytes = new TextEncoder().encode('пере\u00adдача')
  await app.invoke('files:attach', { itemId, name: 'a.txt', mime: '', bytes })
  await expect.poll(() => titles('передача')).toEqual(['Опись'])

  // As a store of an older version comes.
  for (const index of ['search_index', 'file_index']) app.store.run(`DELETE FROM ${index}`)
  const step = migrations.find(each => each.includes('words-to-renew')) ?? ''
  // Statements are run one by one, and what follows the last semicolon is dropped. That works for
  // a step that ends in a semicolon and has none inside a statement.
  for (const sql of step.split(';').slice(0, -1)) app.store.run(sql)
  // What replaces the store soon was copied before.
  const notes = app.store.noteRows()
  // Not awaited: renewWords waits as long as the store is being copied, so awaiting it before
  // notes.end() would hang the test.
  const renewing = renewWords(app.store, () => false)
  await expect.poll(() => app.store.isBusy).toBe(false)
  // Longer than the 200 ms between two looks in userGoesFirst. If renewWords heeded isBusy alone,
  // it would have begun by now.
  await sleep(300)
  expect(await titles('передача')).toEqual([])
  notes.end()
  await renewing
  expect(await found()).toEqual(shown)
  expect(await titles('передача')).toEqual(['Опись'])
})

it('finds the words of a checklist, also of one that was there before', async () => {
  const entry = { id: 'a', text: 'Забрать пальто', done: false }
  const id = add('Дела', '<p>На неделю</p>', { checklist: [entry] })
  // The word stands in no other place than the checklist, so the excerpt has to come from there
  // and not from the body.
  expect((await find('пальто'))[0]?.excerpt).toBe('Забрать [[пальто]]')
  app.store.run('DELETE FROM search_index')
  // The inner quotes belong to what is looked for. Without them a step that names only
  // file-words-to-renew would match as well.
  const step = migrations.findLast(each => each.includes("'words-to-renew'")) ?? ''
  for (const sql of step.split(';').slice(0, -1)) app.store.run(sql)
  await renewWords(app.store, () => false)
  expect(await titles('пальто')).toEqual(['Дела'])
  // The entry keeps its id and changes its text, so the old word has to leave the index when the
  // new one enters.
  app.invoke('items:update', { id, checklist: [{ ...entry, text: 'Забрать плащ' }] })
  expect(await titles('пальто')).toEqual([])
  expect(await titles('плащ')).toEqual(['Дела'])
})

it('finds letters without their marks in texts that were there before, too', async () => {
  const itemId = add('Gäste', '<p>Zoë</p>')
  // Nothing in this page matches HELD_OTHERWISE, so renewItem passes it by. It shows below that
  // only pages with such letters are entered anew.
  add('Без них')
  const bytes = new TextEncoder().encode('Besuch in Łódź')
  await app.invoke('files:attach', { itemId, name: 'a.txt', mime: '', bytes })
  const found = () => Promise.all(['gaste', 'zoe', 'lodz', 'без них'].map(word => titles(word)))
  await expect.poll(found).toEqual([['Gäste'], ['Gäste'], ['Gäste'], ['Без них']])
  for (const index of ['search_index', 'file_index']) app.store.run(`DELETE FROM ${index}`)
  // The word lodz stands in the file alone, so this step has to leave a mark for the files as well
  // as for the items.
  const step = migrations.find(each => each.includes('last-item-to-renew')) ?? ''
  for (const sql of step.split(';').slice(0, -1)) app.store.run(sql)
  await renewWords(app.store, () => false)
  // What holds no such letters isn't touched.
  expect(await found()).toEqual([['Gäste'], ['Gäste'], ['Gäste'], []])
  // The pattern covers all three keys of renewWords. A mark that stayed would make the work start
  // over at the next call, and hasItemsToRenew would go on answering true for its own.
  expect(app.store.all("SELECT key FROM meta WHERE key LIKE '%renew'")).toEqual([])
})

it('puts what the title says before what the text says, and short words that stand whole first', async () => {
  add('Кот')
  add('Который час')
  add('Мой кот')
  add('Пара котов')
  add('Прогулка', '<p>кот</p>')
  add('Поездка', '<p>которая</p>')
  // Titles come first: кот as a whole word, then its form котов, then Который, which merely begins
  // alike. The texts follow in the same order, the whole word before которая.
  const ranked = ['Кот', 'Мой кот', 'Пара котов', 'Который час', 'Прогулка', 'Поездка']
  expect(await titles('кот')).toEqual(ranked)
  // The limit has to cut the ranked list. If four were taken before ranking, better hits could be
  // lost.
  expect(await titles('кот', { limit: 4 })).toEqual(ranked.slice(0, 4))
  add('Серый кот 7')
  add('Серый кот 70')
  // The page with 70 is newer and also begins with what was typed, but the 7 that stands whole
  // goes first.
  expect((await titles('кот 7'))[0]).toBe('Серый кот 7')
  add('За столом')
  add('Столько дел')
  // столом is a form of the word, Столько only shares its letters, and being newer doesn't help
  // it.
  expect(await titles('стол')).toEqual(['За столом', 'Столько дел'])
})

it('finds other forms of a word, in both languages, after what was typed', async () => {
  const file = add('Без слов')
  add('Договор')
  add('Аренда', '<p>Договорённость: подписаны оба <b>договор</b>а</p>')
  add('Покупка', '<p>Договорённость, что будет договор</p>')
  add('Ольгой сказано')
  add('Agreements', '<p>She is happy to be running</p>')
  add('Руководство', '<p>Руководитель читает, держа его в руках</p>')
  const bytes = new TextEncoder().encode('О договорах')
  await app.invoke('files:attach', { itemId: file, name: 'a.txt', mime: '', bytes })
  // The file comes last although it alone holds the word just as typed: a match in a file ranks
  // below titles and texts.
  await expect.poll(() => titles('договорах')).toEqual(['Договор', 'Покупка', 'Аренда', 'Без слов'])
  // Аренда holds договора itself and Покупка only another form, so the two change places against
  // the line above.
  expect(await titles('договора')).toEqual(['Договор', 'Аренда', 'Покупка', 'Без слов'])
  // Договорённость begins with the same letters and stands earlier in both texts, yet the mark
  // goes to the real form. A match in a title or a file gives no excerpt.
  expect((await find('договора')).map(hit => 'excerpt' in hit && hit.excerpt)).toEqual([
    null,
    'Договорённость: подписаны оба [[договора]]',
    'Договорённость, что будет [[договор]]',
    null,
  ])
  expect((await find('договора')).map(hit => hit.isInTitle)).toEqual([true, false, false, false])
  const { files } = await app.invoke('search:file-matches', { itemId: file, query: 'договора' })
  expect(files[0]?.snippet).toBe('О [[договорах]]')
  expect(await titles('ольга')).toEqual(['Ольгой сказано'])
  expect(await titles('t:ольга')).toEqual(['Ольгой сказано'])
  add('Разговор с Еленой Журавлёвой и Сергеем Ивановым')
  // The title has the names in the instrumental, while the queries use the nominative and the
  // genitive, so each word of a name has to be led to its form separately.
  for (const name of ['Елена Журавлёва', 'Сергей Иванов', 'Сергея Иванова']) {
    expect(await titles(name)).toEqual(['Разговор с Еленой Журавлёвой и Сергеем Ивановым'])
  }
  add('Конец списка ошибок для Павла')
  // In these words a vowel comes or goes with the ending, as in список and списка, so cutting off
  // letters at the end wouldn't be enough.
  for (const words of ['список', 'ошибка', 'павел', 'концы списков']) {
    expect(await titles(words)).toEqual(['Конец списка ошибок для Павла'])
  }
  // None of the three stands there as typed, and they are spread over title and text: Agreements,
  // running, happy.
  expect(await titles('agreement runs happiness')).toEqual(['Agreements'])
  // A longer word is another one.
  expect((await find('рука'))[0]).toMatchObject({ excerpt: expect.stringContaining('[[руках]]') })
  expect(await titles('рука', { sort: 'title' })).toEqual(['Руководство'])
  expect(await titles('руководство руками')).toEqual(['Руководство'])
  // The first word alone has four hits. Every word has to be found, so one unknown word leaves
  // none.
  expect(await titles('договора абракадабра')).toEqual([])
})

/**
 * A comma parts the pairs and a single space the two words of a pair, so a line may break after a
 * comma but not within a pair.
 */
const PAIRS_OF_FORMS = `
  деньги денег, день дня, сон сна, рот рта, лоб лба, лёд льда, лев льва, пёс пса, ложь лжи, шов шва,
  отец отца, конец конца, палец пальца, продавец продавца, владелец владельца, заяц зайца, боец бойца,
  список списка, рынок рынка, подарок подарка, участок участка, остаток остатка, звонок звонка,
  замок замка, цветок цветка, ребёнок ребёнка, ветер ветра, угол угла, узел узла, котёл котла,
  костёр костра, посол посла, огонь огня, уголь угля, корень корня, камень камня, парень парня,
  ноготь ногтя, хребет хребта, овёс овса, церковь церкви, любовь любви, заём займа, наём найма,
  настройка настроек, стройка строек, копейка копеек, ошибка ошибок, заявка заявок, ссылка ссылок,
  чашка чашек, девушка девушек, сестра сестёр, весна весен, песня песен, вишня вишен, кухня кухонь,
  капля капель, земля земель, деревня деревень, сотня сотен, свадьба свадеб, судьба судеб,
  тюрьма тюрем, серьга серёг, кукла кукол, окно окон, письмо писем, число чисел, стекло стёкол,
  пятно пятен, кольцо колец, яйцо яиц, сердце сердец,
  система систем, проблема проблем, романы романов, готовый готов,
  время времени, имя имён, имя именем, племя племён, знамя знамёна, пламя пламени, семя семян, бремя бремени,
  мать матери, матерью матерей, дочь дочерьми,
  дети детьми, люди людьми, герой героя, герою героев, Семёнов Семёнову, Ростов-на-Дону Ростове-на-Дону, Римский-Корсаков Римского-Корсакова, купля-продажа купли-продажи`

it('finds each form of a word whose vowel comes and goes, or whose stem looks like an ending, and no other word', async () => {
  const pairs = PAIRS_OF_FORMS.split(',').map(pair => pair.trim().split(' '))
  // Collected instead of checked one by one, so that a failure lists every pair that isn't found,
  // with its direction.
  const missing: string[] = []
  for (const [one = '', other = ''] of pairs) {
    for (const [typed, written] of [
      [one, other],
      [other, one],
    ] as const) {
      const id = add(written)
      if (!(await titles(typed)).includes(written)) missing.push(`${typed}: ${written}`)
      // Deleted at once, so that the next search is answered by its own page and not by one left
      // from an earlier pair.
      app.invoke('items:delete', { id })
    }
  }
  expect(missing).toEqual([])
  // Near neighbours of what is typed next: опера is no form of опора, дно none of день, and именно
  // and имение none of имя. Rules that are too generous would show here.
  add('Ольга только для города, где опера и дно, именно материя, мат и имение')
  for (const typed of 'олег толк дело гордый год опора день имя именем мать матерью'.split(' ')) {
    expect(await titles(typed)).toEqual([])
  }
})

it('finds them among thousands of others that begin alike', async () => {
  // Turns each digit into a letter, so 12 gives бв and the word разабв. That makes 5000 different
  // words that share their beginning with разный.
  const letters = (number: number) =>
    String(number).replace(/./g, digit => 'абвгдежзик'[+digit] ?? '')
  add(
    'Словарь',
    `<p>${Array.from({ length: 5000 }, (_, at) => `раза${letters(at)}`).join(' ')}</p>`,
  )
  add('О разных сортах')
  // In alphabetical order разных comes after all those words with раза, so a look through the
  // index that gave up early would not reach it.
  expect(await titles('разный')).toEqual(['О разных сортах'])
})

it('finds a word within a sentence that has no spaces', async () => {
  // A page with just one sign of 日本語. It must not turn up when the whole word is searched.
  add('本')
  add('Урок', '<p>私は毎日日本語を勉強します。Ich lerne.</p>')
  add('日本語の練習')
  expect(await titles('勉強')).toEqual(['Урок'])
  expect(await titles('日本語')).toEqual(['日本語の練習', 'Урок'])
  expect(await titles('練習 日本語')).toEqual(['日本語の練習'])
  expect(await titles('lerne 勉強')).toEqual(['Урок'])
  // With no spaces to tell where a word ends, the whole run up to the full stop is marked.
  expect((await find('勉強'))[0]).toMatchObject({
    excerpt: '[[私は毎日日本語を勉強します]]。Ich lerne.',
  })
  expect(await titles('英語')).toEqual([])
})

it('sorts, also what only filters choose', async () => {
  add('Яблоко дом')
  add('Ёлка дом')
  const old = add('Жук дом')
  add('Аист дом', '', { type: 'task' })
  app.clock.pass(60_000)
  // Жук was created before Аист but is changed after it, so sorting by change and sorting by
  // creation give different orders.
  app.invoke('items:update', { id: old, title: 'Жук дома' })
  const newest = ['Жук дома', 'Аист дом', 'Ёлка дом', 'Яблоко дом']
  expect(await titles('дом', { sort: 'recency' })).toEqual(newest)
  expect(await titles('дом', { sort: 'oldest' })).toEqual([...newest].reverse())
  expect(await titles('дом', { sort: 'created', limit: 2 })).toEqual(['Аист дом', 'Жук дома'])
  // Ё belongs between А and Ж here. By bare character codes it would come before А.
  expect(await titles('дом', { sort: 'title', limit: 3 })).toEqual([
    'Аист дом',
    'Ёлка дом',
    'Жук дома',
  ])
  // With no word to rank by, the page changed last comes first. Аист is a task and drops out.
  expect(await titles('type:page')).toEqual(['Жук дома', 'Ёлка дом', 'Яблоко дом'])
})

// Several filters must all hold, also two labels. A value that can't be read as a date, such as
// 202, finds nothing instead of being ignored, and label:color finds nothing because just the
// names of labels are searched.
it.each([
  ['t:план', ['План']],
  ['план t:отчёт', ['Отчёт']],
  ['type:code', ['Скрипт']],
  ['type:PAGE', ['Отчёт']],
  ['type:nothing', []],
  ['label:СРОЧ', ['План']],
  ['label:color', []],
  ['label:срочно label:дом', ['План']],
  ['label:срочно label:сад', []],
  ['status:работ', ['План']],
  ['status:in_progress план', ['План']],
  ['status:archived', ['Старое']],
  ['p:альф', ['Скрипт']],
  ['after:2026-02 type:task', ['План']],
  ['before:01.03.2026', ['Старое']],
  ['before:1.3.2026', ['Старое']],
  ['before:2026 план', []],
  ['before:01.03.26', ['Старое']],
  ['before:202 t:план', []],
  ['after:вчера', []],
  ['is:locked', []],
  ['is:open type:diagram', ['Схема']],
])('filters by %s', async (query, expected) => {
  // Months count from 0, so this is half an hour before the end of February. Старое falls on the
  // 28th, all others on 1 March, and after:2026-02 leaves it out because the whole month is meant.
  app.clock.now = new Date(2026, 1, 28, 23, 30)
  add('Старое', '', { type: 'task', status: 'archived' })
  app.clock.now = new Date(2026, 2, 1, 0, 30)
  const alpha = app.invoke('projects:create', { name: 'Альфа' })
  add('Схема', '', { type: 'diagram' })
  add('Скрипт', 'let a', { body_format: 'text', project_id: alpha.id })
  // Has план in the text only: t:план must pass it by, while план t:отчёт must find it.
  add('Отчёт', '<p>план работ</p>')
  const labels = ['Срочно', 'Дом'].map(name => ({ name, color: '#ff0000' }))
  add('План', '', { type: 'task', status: 'in_progress', labels })
  expect(await titles(query)).toEqual(expected)
})

describe('excerpts', () => {
  // 480 characters, more than an excerpt shows. A hundred such paragraphs put the match some
  // 48,000 characters away.
  const long = 'и так далее '.repeat(40)
  // Each row is a text, a query and the excerpt. Brackets of the text itself are dropped, so that
  // double ones can only be marks. A phrase is marked as a whole even across a comma, but one
  // within a paragraph is preferred to one that runs over its end.
  it.each([
    ['Купить <b>моло</b>ко и хлеб', 'молоко хлеб', 'Купить [[молоко]] и [[хлеб]]'],
    ['См. [[x]] и a[молоко] сюда]]', 'молок', 'См. x и a[[молоко]] сюда'],
    ['Ёлка &amp; лес', 'елка', '[[Ёлка]] & лес'],
    ['Столько дел за столом', 'стол', 'Столько дел за [[столом]]'],
    // There the page will open, which no "по" shall lead to.
    ['По плану, по общим договорам', 'по договор', 'По плану, по общим [[договорам]]'],
    ['Сны на даче: один сон', 'на сон', 'Сны на даче: один [[сон]]'],
    ['Кот, и пёс, и кот и пёс', 'кот и пес', '[[Кот, и пёс]], и [[кот]] и [[пёс]]'],
    ['Рыжий кот</p><p>спит, и кот спит', 'кот спит', 'Рыжий кот спит, и [[кот спит]]'],
    ['Анна!</p><p>Едем &nbsp;в горы', 'Анна! Едем в горы', 'Анна! [[Едем  в горы]]'],
    ['Потом', 'ничего', null],
  ])('%s', async (text, query, expected) => {
    // The fixed title answers the query of the last row, whose text has no match, so the page is
    // found and the excerpt is null.
    add('Ничего', `<p>${text}</p>`)
    expect((await find(query))[0]?.excerpt).toBe(expected)
  })

  it.each([1, 100])('show a phrase that is partly bold, %i long paragraphs away', async n => {
    const others = `<p>${long}</p>`.repeat(n)
    add('Дневник', `<p>Рыжий</p>${others}<p>Ещё <b>рыжий</b>, старый&nbsp;кот</p>`)
    // A lone рыжий stands far earlier. The excerpt must still show the place with the whole
    // phrase, which runs over a tag and a comma.
    expect((await find('рыжий старый кот'))[0]?.excerpt).toContain('[[рыжий, старый кот]]')
  })

  it.each([1, 100])('show the line that leads to two lines, %i long paragraphs away', async n => {
    const others = `<p>${long}</p>`.repeat(n)
    add('Письма', `<p>Здравствуй, Анна</p>${others}<p>Здравствуй, Анна</p><p>Едем</p>`)
    // The greeting stands twice, and only the second one is followed by Едем. The excerpt has to
    // end there, not at the first greeting.
    expect((await find('Здравствуй, Анна Едем'))[0]?.excerpt).toMatch(/Анна \[\[Едем\]\]$/)
  })

  it('show at once a phrase whose words stand far apart in their line', async () => {
    add('Счёт', `<p>Итого${'&nbsp;'.repeat(9000)}12 000</p>`)
    expect((await find('итого 12 000'))[0]?.excerpt).toMatch(/^\[\[Итого {9000}12 000\]\]$/)
  })

  it('show the beginning of a whole file that was pasted into the search', async () => {
    // The numbers 0 to 4999 in base 36, joined by dots, make one very long text without a space.
    const file = Array.from({ length: 5000 }, (_, at) => at.toString(36)).join('.')
    add('Настройки', `<p>${file}</p>`)
    expect((await find(file))[0]?.excerpt).toMatch(/^\[\[0\.1\.2\./)
  })

  it.each([1, 100])('show what stands around the first match, %i long paragraphs away', async n => {
    const others = `<p>${long}</p>`.repeat(n)
    // горы stands in the address of the link, which is no text, and begins Горыныч, which is
    // another word. Neither may be taken for the first match.
    const link = `<a href="https://ru/горы/${'0'.repeat(500)}">Горыныч</a>`
    add('Дневник', `<p>${link}</p>${others}<p>Поездка в горы</p>${others}<p>горы</p>`)
    const [hit] = await find('горы')
    // Even a single paragraph between is longer than what is shown on either side, so the excerpt
    // is cut at both ends in both cases.
    expect(hit?.excerpt).toMatch(/^…[^[]{20,70} Поездка в \[\[горы\]\] и так [^[]{60,150}…$/)
  })
})

it('names projects above their items, as long as nothing else is asked for', async () => {
  app.invoke('projects:create', { name: 'Ремонт дома' })
  add('Ремонт')
  const kinds = async (query: string, options?: Partial<Query>) =>
    (await find(query, options)).map(({ kind }) => kind)
  expect(await kinds('ремонт')).toEqual(['project', 'item'])
  // A filter on items can't hold for a project, so the project disappears although its name still
  // matches.
  expect(await kinds('ремонт type:page')).toEqual(['item'])
  app.invoke('projects:create', { name: 'Ростов-на-Дону' })
  expect(await kinds('Ростове-на-Дону')).toEqual(['project'])
  expect(await kinds('ремонт', { scope: 'project', projectId: app.projectId })).toEqual(['item'])
})

it('stays in the space that is shown or was chosen', async () => {
  const space = app.invoke('folders:create', { name: 'Работа' })
  const project = app.invoke('projects:create', { name: 'Клиент', folder_id: space.id })
  add('Дом план')
  add('Работа план', '', { project_id: project.id })
  // Creating a space doesn't lead into it: without spaceId the search stays in the one that was
  // shown before.
  expect(await titles('план', { scope: 'space' })).toEqual(['Дом план'])
  expect(await titles('план', { scope: 'space', spaceId: space.id })).toEqual(['Работа план'])
})

describe('attached files', () => {
  async function attach(itemId: string, name: string, content: string | Uint8Array) {
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
    return (await app.invoke('files:attach', { itemId, name, mime: '', bytes })).id
  }
  const matches = async (itemId: string, query: string) =>
    (await app.invoke('search:file-matches', { itemId, query })).files

  it('are found by name and text, after everything else', async () => {
    const id = add('Поездка')
    add('Билет')
    const fileId = await attach(id, 'заметка.txt', 'Мой билёт до Казани')
    await attach(id, 'билет.zip', 'PK')
    await expect.poll(() => titles('казан')).toEqual(['Поездка'])
    // The page named Билет goes before the one that has the word only in its files.
    expect(await titles('билет')).toEqual(['Билет', 'Поездка'])
    // One word stands in the title, the other in the file.
    expect(await titles('казани поезд')).toEqual(['Поездка'])
    expect(await titles('казани билет поезд', { sort: 'title' })).toEqual(['Поездка'])
    expect(await titles('казани самолёт')).toEqual([])
    // поезд stands in the page's title, so the file need not hold it, too.
    expect((await matches(id, 'казани поезд')).map(({ name }) => name)).toEqual(['заметка.txt'])
    // The title filter doesn't keep files out. The archive matches by its name alone and so has
    // neither snippet nor text.
    expect(await matches(id, 'БИЛЕТ t:x')).toEqual([
      {
        ...{ fileId, name: 'заметка.txt', mime: 'text/plain', kind: 'copy' },
        ...{ snippet: 'Мой [[билёт]] до Казани', isSpreadsheet: false, hasText: true },
      },
      expect.objectContaining({ name: 'билет.zip', snippet: '', hasText: false }),
    ])
    expect(app.invoke('files:readText', { fileId })).toEqual({
      text: 'Мой билёт до Казани',
      truncated: false,
    })
  })

  it('are read as documents and spreadsheets, whatever else lies among them', async () => {
    const id = add('Архив')
    const book = utils.book_new()
    utils.book_append_sheet(book, utils.aoa_to_sheet([['Смета', 1500]]), 'Лист')
    const sheet = write(book, { type: 'buffer', bookType: 'xlsx' })
    // The two broken files come first: reading that stopped at one of them would never get to the
    // spreadsheet and the PDF.
    await attach(id, 'broken.pdf', '%PDF-1.4 nothing')
    await attach(id, 'broken.docx', 'PK')
    await attach(id, 'a.xlsx', sheet)
    await attach(id, 'b.pdf', PDF)
    const snippets = async () => {
      const files = [...(await matches(id, 'ticket')), ...(await matches(id, 'смета'))]
      return files.map(({ snippet }) => snippet)
    }
    await expect
      .poll(snippets)
      .toEqual([expect.stringMatching(/^Kazan \[\[ticket]]/), 'Лист [[Смета]] 1500'])
    // They go on in the next line.
    for (const word of ['Wolfsberger', 'north-west']) expect(await titles(word)).toEqual(['Архив'])

    // As an older version has read them.
    app.store.run("UPDATE file_texts SET text = 'Kazan'")
    app.store.run('DELETE FROM file_index')
    const step = migrations.findLast(each => each.includes('UPDATE file_texts')) ?? ''
    for (const sql of step.split(';').slice(0, -1)) app.store.run(sql)
    // One more file sets the reading going again. The stored texts were replaced by Kazan, so
    // Wolfsberger can be found only if the PDF itself is read anew.
    await attach(id, 'c.txt', 'later')
    await expect.poll(() => titles('Wolfsberger')).toEqual(['Архив'])
  })

  it('are read once their content has come from another device', async () => {
    const id = add('Поездка')
    // Stands for content that isn't there yet: opening it gives null, and the rows of the blobs
    // are taken away below.
    const content = vi.spyOn(BlobFiles.prototype, 'open').mockResolvedValue(null)
    await attach(id, 'a.txt', 'Казань')
    const blobs = app.store.all<{ hash: string }>('SELECT hash FROM blobs')
    app.store.run('DELETE FROM blobs')
    // Leaves time for an attempt at reading while there is no content. That attempt must not count
    // the file as done.
    await sleep(1000)
    content.mockRestore()
    for (const { hash } of blobs) app.store.run('INSERT INTO blobs (hash) VALUES (?)', hash)
    await attach(id, 'b.txt', 'Тверь')
    // Казань stands only in the first file, so it must have been tried again after its content
    // came.
    await expect.poll(() => titles('казань')).toEqual(['Поездка'])
  })

  it('and the text of a page that gets a lock are found no more, its title is', async () => {
    const id = add('Дневник', '<p>тайна</p>')
    await attach(id, 'a.txt', 'секрет')
    await expect.poll(() => titles('секрет')).toEqual(['Дневник'])
    // Written past the channels, so the index still holds the words. The searches themselves have
    // to leave out what is locked.
    app.store.run('UPDATE items SET locked = 1')
    expect(await titles('секрет')).toEqual([])
    expect(await matches(id, 'секрет')).toEqual([])
    expect((await find('дневник'))[0]).toMatchObject({ title: 'Дневник', excerpt: null })
    // Nothing of them lies in the index any more either.
    app.invoke('items:update', { id, title: 'Журнал' })
    // With the lock gone no filter hides anything, so empty answers prove that the update took the
    // words out of the index.
    app.store.run('UPDATE items SET locked = 0')
    expect(await titles('секрет')).toEqual([])
    expect(await titles('тайна')).toEqual([])
  })
})
