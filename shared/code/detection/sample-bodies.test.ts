import { expect, it } from 'vitest'
import { detectCodeLanguage } from '.'

// Texts such as people keep in pages. None: plain text.
it.each([
  [
    'a chapter with code in several languages',
    'markdown',
    `# Глава 5. Развёртывание

Перед выкладкой проверьте **версию** и список изменений. Подробности в [руководстве](https://example.org/guide).

## Сервер

1. Обновите пакеты
2. Перезапустите службу

\`\`\`bash
sudo apt update
systemctl restart notes
\`\`\`

## Настройки

\`\`\`toml
[server]
port = 8080
\`\`\`

\`\`\`ruby
require 'json'
puts JSON.dump(a: 1)
\`\`\`
`,
  ],
  [
    'notes on a language, with its first lines',
    'markdown',
    `Шпаргалка по C++

- \`std::vector\` растёт сам
- \`std::array\` — нет

\`\`\`cpp
#include <vector>
int main() { std::vector<int> v; }
\`\`\`

Подробнее: [справочник](https://example.org/cpp).
`,
  ],
  [
    'a report that begins with code',
    'markdown',
    `\`\`\`sql
SELECT id, total FROM orders WHERE total > 1000;
\`\`\`

### Что видно

* заказов больше тысячи — 12
* средний чек вырос
`,
  ],
  [
    'an incident with its log',
    'markdown',
    `## Сбой 14 мая

Сервис не отвечал *четыре минуты*.

\`\`\`
2025-05-14 10:00:01 INFO start
2025-05-14 10:00:02 WARN pool is empty
2025-05-14 10:00:03 ERROR timeout
2025-05-14 10:04:00 INFO recovered
\`\`\`

- [x] увеличить пул
- [ ] написать клиентам
`,
  ],
  [
    'a meeting with a table',
    'markdown',
    `# Созвон

Участники: Анна, Пётр.

| Задача | Срок |
| --- | --- |
| Смета | пятница |
| Договор | 12.06 |

> Аванс — 30 %.
`,
  ],
  [
    'an English how-to whose lines begin like commands',
    'markdown',
    `# Moving the notes

Update the app first. Then:

1. Create a folder
2. Select the files
3. Drop them in

let me know if **anything** is missing.

\`\`\`py
from notes import export
\`\`\`
`,
  ],
  [
    'a file with fields above',
    'markdown',
    `---
title: Отпуск
tags: [семья, поездки]
---

# Что взять

- паспорта
- аптечку

Билеты в [почте](https://mail.example.org).
`,
  ],
  ['a shopping list', 'markdown', '- молоко\n- хлеб\n- сыр, 200 г\n'],
  [
    'a change log',
    'markdown',
    `# Changes

## 2.1.0

- Add \`export\` to the menu ([#12](https://example.org/12))
- type: string is now checked

## 2.0.0

- **Breaking:** drop Node 16
`,
  ],
  [
    'Russian prose',
    null,
    `Вчера долго гуляли по набережной. Ветер стих, и стало тепло: градусов пятнадцать.

Потом зашли к Марине. Она сказала, что переезжает в Казань — в конце июня или в начале июля.
`,
  ],
  ['an English letter', null, 'Dear Ann,\n\nthanks for the photos! We will call on Sunday.\n\nBob'],
  [
    'a log with dates',
    'log',
    `2025-03-02 08:15:01,120 INFO  [main] server: listening on 8080
2025-03-02 08:15:04,310 WARN  [pool-1] db: slow query (1240 ms)
2025-03-02 08:15:09,001 ERROR [pool-1] db: connection lost
2025-03-02 08:15:09,500 INFO  [pool-1] db: retry
`,
  ],
  [
    'a system log',
    'log',
    `Mar  2 08:15:01 home sshd[812]: Accepted publickey for anna
Mar  2 08:15:02 home systemd[1]: Started Session 4 of user anna.
Mar  2 08:17:01 home CRON[901]: (root) CMD (run-parts /etc/cron.hourly)
`,
  ],
  [
    'settings in JSON',
    'json',
    '{\n  "name": "notes",\n  "scripts": { "build": "vite build" },\n  "files": ["# a", "- b"]\n}\n',
  ],
  ['an answer of a server', 'json', '[{"id": 1, "title": "**План**"}, {"id": 2, "title": null}]'],
  [
    'services in YAML',
    'yaml',
    `# Домашний сервер
services:
  db:
    image: postgres:16
    environment:
      POSTGRES_PASSWORD: secret
  web:
    image: nginx
    ports:
      - "80:80"
`,
  ],
  [
    'a workflow in YAML',
    'yaml',
    `name: build
on:
  push:
    branches: [main]
jobs:
  test:
    steps:
      - uses: checkout
      - name: install
`,
  ],
  [
    'a form in YAML that holds Markdown',
    'yaml',
    `name: Ошибка
description: Что пошло не так
body:
  - type: markdown
    attributes:
      value: |
        ## Спасибо
        - опишите **шаги**
        - приложите [снимок](https://example.org)
`,
  ],
  [
    'a package in TOML',
    'toml',
    `# Сборка
[package]
name = "notes"
version = "0.1.0"

# Зависимости
[dependencies]
serde = { version = "1", features = ["derive"] }
`,
  ],
  [
    'settings in INI',
    'ini',
    '; сеть\n[network]\nhost = localhost\nuser = anna\n\n[log]\nlevel = info\n',
  ],
  [
    'a script with long comments',
    'bash',
    `#!/usr/bin/env bash
# Резервная копия
#
# - берёт папку заметок
# - складывает в архив

set -euo pipefail

# Архив
tar czf "/backup/notes-$(date +%F).tgz" ~/notes
`,
  ],
  [
    'commands without a first line',
    'bash',
    `# Установка

sudo apt install postgresql
mkdir -p /srv/notes

# Запуск

cd /srv/notes
`,
  ],
  [
    'a script that writes Markdown',
    'bash',
    `#!/bin/sh
cat > README.md <<'END'
# Notes

- one
- [two](https://example.org)
END
`,
  ],
  [
    'a script for PowerShell',
    'powershell',
    `# Старые файлы
param([int]$Days = 30)

Get-ChildItem $env:TEMP -Recurse |
  Where-Object { $_.LastWriteTime -lt (Get-Date).AddDays(-$Days) } |
  Remove-Item -Force
`,
  ],
  [
    'a batch file',
    'batch',
    '@echo off\r\nrem Сборка\r\nset OUT=dist\r\nif exist %OUT% rmdir /s /q %OUT%\r\n',
  ],
  [
    'an image for containers',
    'dockerfile',
    '# Сборка\nFROM node:20\nWORKDIR /app\nCOPY . .\nRUN npm ci\nCMD ["node", "main.js"]\n',
  ],
  [
    'a query',
    'sql',
    'SELECT u.name, count(*)\nFROM users u\nJOIN notes n ON n.user_id = u.id\nGROUP BY 1;\n',
  ],
  [
    'tables in SQL',
    'sql',
    'CREATE TABLE notes (\n  id integer PRIMARY KEY, -- номер\n  body text NOT NULL\n);\n\nDROP TABLE old;\n',
  ],
  [
    'a module of Python that explains itself in Markdown',
    'python',
    `"""Заметки.

# Пример

- \`load()\` читает
- \`save()\` пишет

См. [описание](https://example.org).
"""
import json

def load(path):
    with open(path) as file:
        return json.load(file)
`,
  ],
  [
    'a script in Python',
    'python',
    `# Считает слова
import sys

# Файл
text = open(sys.argv[1]).read()
print(len(text.split()))
`,
  ],
  [
    'a module of JavaScript with its description',
    'javascript',
    `/**
 * Reads notes.
 *
 * - \`path\` is where they are
 * - see [the guide](https://example.org)
 */
export function read(path) {
  return files.get(path) ?? null
}
`,
  ],
  [
    'types',
    'typescript',
    'export interface Note {\n  id: string\n  title: string\n  done?: boolean\n}\n\nexport type Notes = Note[]\n',
  ],
  [
    'styles',
    'css',
    ':root {\n  --gap: 4px;\n}\n\n.note > p {\n  margin: 0;\n}\n'.replace(' > ', ' '),
  ],
  ['markup', 'xml', '<?xml version="1.0"?>\n<notes>\n  <note id="1">План</note>\n</notes>\n'],
  [
    'a program in Go',
    'go',
    'package main\n\nimport "fmt"\n\nfunc main() {\n\tfmt.Println("привет")\n}\n',
  ],
  [
    'a program in Rust',
    'rust',
    'fn main() {\n    let mut sum = 0;\n    for i in 1..10 { sum += i; }\n    println!("{sum}");\n}\n',
  ],
  [
    'a program in Java',
    'java',
    'public class Main {\n  public static void main(String[] args) {\n    System.out.println("привет");\n  }\n}\n',
  ],
  [
    'a program in Ruby',
    'ruby',
    "# Заметки\nrequire 'json'\n\n# Список\nnotes = JSON.parse(File.read('notes.json'))\nnotes.each do |note|\n  puts note['title']\nend\n",
  ],
  ['a page in PHP', 'php', '<?php\n# Привет\necho "Привет, " . $_GET["name"];\n'],
  ['a diagram', 'mermaid', 'flowchart TD\n  A[Заявка] --> B{Полная?}\n  B -->|да| C[В работу]\n'],
  ['a table with commas', null, 'дата;сумма;кому\n2025-01-02;1200;аренда\n2025-01-05;340;связь\n'],
])('%s', (_what, language, body) => expect(detectCodeLanguage('Заметка', body)).toBe(language))
