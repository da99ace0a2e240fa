/*
 * Sets up a home project for the demo, with pages, a network diagram, a backup script and tasks
 * that lean on one another. A page passes the diagram's name to the diagram helper, a task links
 * to the script through [[backup]], and the seed writes the target of such a link before the item
 * that mentions it. Because isWork is false, tasks may fall on a weekend: day 3 seeded on a
 * Thursday stays a Sunday. The order of items sets their order in the sidebar and their times,
 * each a minute older than the one before.
 */
import { callout, diagram } from '../blocks'
import type { DemoProject } from '../demo-project'
import { english } from '../english/homelab'

/**
 * Arrows name boxes by key, so a renamed key has to change in both places. The first number of at
 * grows along the arrows, from the devices at 0 to the parents' disk at 3. Shell variables are
 * written without braces, because a dollar sign with a brace would start an interpolation in this
 * template. The script copies into a .part folder and renames it when complete, so an interrupted
 * night doesn't pass for a full copy, and latest moves after that. Dated names sort by age: of 32
 * folders, head -n -30 passes on the oldest two for deletion.
 */
export const homelab: DemoProject = {
  id: 'homelab',
  name: 'Домашний сервер',
  goal: 'Семейные фотографии переживут любой телефон',
  color: '#14b8a6',
  icon: 'HardDrive',
  isWork: false,
  labels: { Фото: '#ec4899', Сеть: '#3b82f6', Железо: '#64748b' },
  folders: ['Настройка'],
  english,
  items: [
    {
      kind: 'page',
      title: 'Зачем это всё',
      html: `
        <p>Прошлым летом утонул телефон, и вместе с ним — первые шаги Тимофея. Одиннадцать секунд видео, снятых на бегу. Остальное нашлось в облаке, эти одиннадцать секунд — нет.</p>
        <p>Теперь правило простое: <strong>три копии, два места, одна вне дома</strong>.</p>
        <ul>
          <li><p>Телефон, пока там есть место.</p></li>
          <li><p>Маленький сервер в шкафу, каждую ночь.</p></li>
          <li><p>Диск у родителей, меняем на праздниках. Заодно чаще видимся.</p></li>
        </ul>
        ${diagram('network', 280)}`,
    },
    {
      kind: 'diagram',
      title: 'Домашняя сеть',
      name: 'network',
      sketch: {
        boxes: {
          phones: { text: 'Телефоны', at: [0, 0], color: 'green' },
          tv: { text: 'Телевизор', at: [0, 1], color: 'grey' },
          laptop: { text: 'Ноутбуки', at: [0, 2], color: 'green' },
          router: { text: 'Роутер', at: [1, 1] },
          server: { text: 'Сервер в шкафу', at: [2, 1], color: 'yellow' },
          parents: { text: 'Диск у родителей', at: [3, 1], color: 'red' },
        },
        arrows: [
          ['phones', 'router'],
          ['tv', 'router'],
          ['laptop', 'router'],
          ['router', 'server'],
          ['server', 'parents'],
        ],
      },
    },
    {
      kind: 'code',
      title: 'Ночная копия фотографий',
      name: 'backup',
      folder: 'Настройка',
      language: 'bash',
      text: `
#!/usr/bin/env bash
# Каждую ночь в 03:10. Неизменившиеся файлы не копируются заново,
# поэтому месяц копий занимает лишь немногим больше одной.
set -euo pipefail

photos=/srv/photos
copies=/mnt/backup/photos
today=$(date +%F)

# Диск не подключён: писать в пустую папку хуже, чем не писать совсем.
mountpoint -q /mnt/backup || { echo 'Диск не подключён' >&2; exit 1; }

rsync -a --link-dest="$copies/latest" "$photos/" "$copies/$today.part/"
mv "$copies/$today.part" "$copies/$today"
ln -sfn "$today" "$copies/latest"

# Храним последние 30 дней.
find "$copies" -maxdepth 1 -type d -name '20*' | sort | head -n -30 | xargs -r rm -rf
`,
    },
    {
      kind: 'page',
      title: 'Если меня нет дома, а интернет пропал',
      folder: 'Настройка',
      html: `
        <p>Для всех домашних. Сломать что-нибудь, следуя этой странице, нельзя.</p>
        <ol>
          <li><p>Белая коробка в коридоре. Если на ней горит зелёный, дело не в ней: подождите десять минут.</p></li>
          <li><p>Если красный — вытащите вилку, досчитайте до двадцати, вставьте обратно.</p></li>
          <li><p>Три минуты коробка будет думать. Это нормально.</p></li>
          <li><p>Не помогло — номер провайдера приклеен сбоку, договор на имя Веры.</p></li>
        </ol>
        ${callout('warning', '<p>Серую коробку в шкафу не выключать. В ней фотографии.</p>')}`,
    },
    {
      kind: 'task',
      title: 'Разобрать фотографии за 2019 год',
      column: 'doing',
      labels: ['Фото'],
      day: 5,
      checklist: [
        '+ Январь — март',
        '+ Апрель — июнь',
        'Июль — сентябрь, там море',
        'Октябрь — декабрь',
      ],
      html: `<p>Одинаковых закатов оставлять не больше двух.</p>`,
    },
    {
      kind: 'task',
      title: 'Проверить, что копия открывается',
      column: 'todo',
      priority: 'high',
      labels: ['Фото'],
      day: 3,
      repeats: 'monthly',
      html: `<p>Взять любой снимок из копии месячной давности и открыть на другом компьютере. Как делается копия: [[backup]].</p>`,
    },
    {
      kind: 'task',
      title: 'Отвезти диск родителям',
      column: 'todo',
      labels: ['Железо'],
      day: 8,
      html: `<p>Старый забрать, новый подписать. Папа хранит его в коробке из-под печенья, надёжнее места в квартире нет.</p>`,
    },
    {
      kind: 'task',
      title: 'Вайфай не достаёт до балкона',
      column: 'todo',
      labels: ['Сеть'],
      html: `<p>Прежде чем покупать вторую точку, переставить роутер с пола на шкаф.</p>`,
    },
    {
      kind: 'task',
      title: 'Тихий вентилятор в сервер',
      column: 'done',
      labels: ['Железо'],
      day: -7,
      html: `<p>Собака снова спит в коридоре.</p>`,
    },
  ],
}
