#!/bin/bash
# Whether all code is written in one hand. To mend it: clang-format -i FILE …
set -eu
cd "$(dirname "$0")/.."
sources() { find src tests tools \( -name '*.cpp' -o -name '*.hpp' \) -print0; }

wrong=0
sources | xargs -0 -P 4 -n 50 clang-format --dry-run -Werror || wrong=1
if sources | xargs -0 grep -nP '^(?!\s*//).*(?<![:\w"])size_t\b'; then
  echo "Write std::size_t." >&2
  wrong=1
fi
if sources | xargs -0 grep -nE '\b(Dict|Array)\(\w+\)\.(set|merge|fill|remove|clear|push|insert|exchange|make_\w+)\('; then
  echo "Whoever changes a record has a Dict that is not const." >&2
  wrong=1
fi
han='[^"]*[\xE4-\xE9][\x80-\xBF]{2}[^"]*"'
if find src \( -name '*.cpp' -o -name '*.hpp' \) -print0 |
    LC_ALL=C xargs -0 grep -nP "([=!]=|\b(find|contains|starts_with|ends_with)\(|Text::replace\(\w+,) ?\"$han|\"$han ?[=!]="; then
  echo "What players read decides nothing: compare a kind, and make the text from it." >&2
  wrong=1
fi
exit $wrong
