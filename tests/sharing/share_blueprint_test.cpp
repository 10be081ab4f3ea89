/*
 * Packs vehicle designs as files, text codes and pictures, and checks that they come back with the
 * same identity or are refused with the right message. The helpers take a packed file apart and
 * seal it again with a matching digest, so that edited content gets past the damage check and
 * reaches the checks behind it. The tests go from intact round trips through single refusals to
 * random damage. Most results are compared by `identity` or by the exact error text, where an
 * empty error means accepted.
 */
#include "sharing/share_blueprint.hpp"

#include <cstring>
#include <functional>
#include <random>

#include "archive.hpp"
#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/workers.hpp"
#include "sharing/share_png.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

using namespace ShareBlueprint;

// The layout is the magic, then the SHA-256 of the body, then the compressed body. The digest is
// worked out from whatever is passed in, so it matches even when the body is nonsense.
Bytes sealed(ByteView body) {
  Bytes file = ByteView(MAGIC).copy();
  const Bytes digest = Digest::sha256_raw(body);
  file.insert(file.end(), digest.begin(), digest.end());
  file.insert(file.end(), body.begin(), body.end());
  return file;
}

// Skips magic and digest and unpacks the JSON behind them. Both results are used unchecked, so it
// is meant for files that were packed properly.
Dict content_of(const Bytes& file) {
  const auto plain = decompress(ByteView(file).subspan(HEADER_SIZE), MAX_PLAIN);
  return Json::parse(ByteView(*plain).chars())->dict();
}

// A file that a stranger has changed with all care.
Bytes edited(const Bytes& file, const std::function<void(Dict content)>& edit) {
  // A Dict that is passed by value still shares its data, so what `edit` changes in its parameter
  // is what gets written here.
  const Dict content = content_of(file);
  edit(content);
  return sealed(compress(*Json::write(content)));
}

Bytes picture() {
  return Image(64, 36, Image::Format::RGB, {0.3, 0.4, 0.2}).png();
}

class ShareBlueprintTest : public testing::Test {
 protected:
  UserFolder folder;

  // The texts are fixed, so two calls with the same arguments must give the same bytes. The
  // description has a line break to show that it survives.
  static Bytes file(const Dict& design = tank(), ByteView preview = {}) {
    return pack(design, metadata(design, "铁砧", "张三", "第一行\n第二行"), preview);
  }
};

// ---- There and back

TEST_F(ShareBlueprintTest, EverySampleTravelsInEveryForm) {
  auto samples = Samples::catalog();
  ASSERT_EQ(samples.size(), Samples::SAMPLES.size());
  // A bare hull joins the samples; its code is short enough for a QR code.
  samples.push_back({.name = "底盘", .design = Design::decode(Design::hull_template(0))});
  int in_qr = 0;
  for (const auto& sample : samples) {
    const std::string id = identity(sample.design);
    const Bytes packed = file(sample.design, picture());
    // The code is made without the picture, which keeps it short; the file and the card carry one.
    const std::string code = to_code(file(sample.design));
    const Bytes card = SharePng::embed(picture(), packed);
    EXPECT_EQ(SharePng::extract(card, packed.size()).blueprint, packed);
    for (const auto& [arrived, via] : {std::pair(from_bytes(packed), "蓝图文件"),
                                       {from_code(code), "设计码"},
                                       {from_bytes("\xEF\xBB\xBF " + code + "\n"), "设计码"},
                                       {from_bytes(card), "蓝图图片"},
                                       {from_bytes(*Json::write(sample.design)), "旧车辆文件"}}) {
      EXPECT_EQ(arrived.error, "") << sample.name;
      EXPECT_EQ(arrived.via, via);
      EXPECT_EQ(arrived.meta.id, id) << sample.name << " as " << via;
    }
    const Image qr = SharePng::make_qr(code);
    // An empty image is the answer to a code that is too long, and to no other.
    EXPECT_EQ(qr.empty(), code.size() > SharePng::LONGEST_QR_CODE);
    if (qr.empty()) continue;
    EXPECT_EQ(from_bytes(qr.png()).meta.id, id);
    ++in_qr;
  }
  // Without this the QR branch could be skipped for every sample and the test would still pass.
  EXPECT_GT(in_qr, 0);
}

TEST_F(ShareBlueprintTest, BringsWhatWasSaidAboutIt) {
  const ParsedBlueprint arrived = from_bytes(file(tank(), picture()));
  EXPECT_EQ(arrived.meta.name, "铁砧");
  EXPECT_EQ(arrived.meta.author, "张三");
  EXPECT_EQ(arrived.meta.description, "第一行\n第二行");
  EXPECT_EQ(arrived.image.width(), 64);
  EXPECT_EQ(file(), file()) << "the same vehicle gives the same file";

  // A code may come with line breaks of all kinds.
  std::string broken = to_code(file());
  // The step is odd, so the positions 20, 97, 174 and so on alternate between even and odd, and
  // both kinds of break are used.
  for (std::size_t at = 20; at < broken.size(); at += 77) broken.insert(at, at % 2 ? "\r\n" : " \t");
  EXPECT_EQ(from_code(broken).error, "");
}

TEST_F(ShareBlueprintTest, RemembersWhereADesignComesFrom) {
  // Stores the design and reads it from the library again, so the source must survive saving too.
  const auto import = [](const Bytes& shared) {
    const auto stored = Library::import_design(from_bytes(shared), "");
    EXPECT_EQ(stored.error, "");
    return Library::read(stored.id)->design;
  };
  const auto share = [](const Dict& design, const char* author) {
    return pack(design, metadata(design, "改", author, ""));
  };
  const std::string first = identity(tank());
  Dict mine = import(file());
  EXPECT_EQ(attribution(mine.dict(SOURCE)), "原作者 张三");
  // The stored design now has a source, which must not count towards its identity, or each import
  // would look like a new vehicle.
  EXPECT_EQ(identity(mine), first) << "saved and read back";

  // Another player shares it unaltered: the new author is not credited, and origin and parent both
  // point to the first design.
  const ParsedBlueprint unchanged = from_bytes(share(mine, "李四"));
  EXPECT_EQ(unchanged.meta.origin.id, first);
  EXPECT_EQ(unchanged.meta.origin.author, "张三");
  EXPECT_EQ(unchanged.meta.parent, first);
  EXPECT_FALSE(unchanged.meta.remix);

  // Moving one module changes the identity, and that makes the next share a remix.
  mine.array("modules").dict(0).set("p", numbers(Vec3(0.1, 0.6, 0.2)));
  const Dict remix = import(share(mine, "李四"));
  EXPECT_EQ(attribution(remix.dict(SOURCE)), "原作者 张三 · 改作 李四");
  EXPECT_TRUE(from_bytes(share(remix, "王五")).meta.remix) << "also when it is passed on as it is";
  // The second import in this folder got id 2 and the name from its metadata.
  EXPECT_EQ(Library::read(2)->name, "改");
}

// ---- Refusals

TEST_F(ShareBlueprintTest, TellsWhatIsWrong) {
  const Bytes good = file();
  // Changes one byte of a fresh copy, so the cases don't add up.
  const auto changed = [&](std::size_t at, int by) {
    Bytes bytes = good;
    bytes[at] = std::uint8_t(bytes[at] + by);
    return bytes;
  };
  const std::string code = to_code(good);
  const std::string broken = "设计码不完整，请重新复制或使用蓝图文件。",
                    other = "蓝图格式不受支持，请确认文件完整或更新游戏。";
  EXPECT_EQ(from_bytes(changed(3, 1)).error, other);
  EXPECT_EQ(from_code(to_code(changed(3, 1))).error, other) << "another version is not damaged";
  // A wrong first byte counts as a damaged code, while a wrong fourth byte counts as a format that
  // isn't supported.
  EXPECT_EQ(from_code(to_code(changed(0, 1))).error, broken);
  // Nine bytes before the end lies in the compressed body, so the digest no longer matches.
  EXPECT_EQ(from_bytes(changed(good.size() - 9, 1)).error, "蓝图内容不完整或已损坏。");
  EXPECT_EQ(from_code(to_code(changed(good.size() - 9, 1))).error, broken);
  EXPECT_EQ(from_code(code.substr(0, code.size() - 1)).error, broken);
  // Cuts off exactly the five characters of "TMK1:".
  EXPECT_EQ(from_code(code.substr(5)).error, "无法识别设计码。请粘贴以 TMK1: 开头的完整内容。");
  EXPECT_EQ(from_code("TMK1:AB*=").error, "设计码不完整或含有无效字符。");
  // This text lacks the prefix as well, so the message shows that the length is checked first.
  EXPECT_EQ(from_code(std::string(2'812'650, 'A')).error, "设计码太大，请改用原始蓝图文件。");
  // Twenty bytes can't even hold the digest, which takes 32.
  EXPECT_EQ(from_bytes(ByteView(good).first(20)).error, "蓝图数据不完整或超过读取上限。");
  // One byte over the limit once unpacked, yet tiny when packed, so only the check during
  // decompression can catch it.
  EXPECT_EQ(from_bytes(sealed(compress(std::string(MAX_PLAIN + 1, ' ')))).error,
            "蓝图解压失败或解压后超过 8 MiB。");
  // Valid JSON, but a list where an object is needed.
  EXPECT_EQ(from_bytes(sealed(compress("[]"))).error, "蓝图数据结构不完整。");
  // Deep nesting must end in an error and not exhaust the stack.
  EXPECT_EQ(from_bytes(sealed(compress(std::string(100'000, '[')))).error, "蓝图数据结构不完整。");
  EXPECT_EQ(from_bytes("Tiger").error, "无法识别文件。可导入 .tmk、设计码 TXT、原始蓝图 PNG 或旧车辆 JSON。");
  SceneTree tree;
  const auto opened = [&](const char* file) {
    // No frame runs in between, so these refusals must be ready at once. A task still running
    // would give the default blueprint, whose error is empty.
    return from_file(tree.top(), Files::user() + file).result().value_or(ParsedBlueprint()).error;
  };
  EXPECT_EQ(opened("/missing"), "无法打开选中的文件。");
  ASSERT_EQ(Files::write(Files::user() + "/empty", ""), FileError::NONE);
  EXPECT_EQ(opened("/empty"), "选中的文件为空或超过 40 MiB。");
}

// The game goes on meanwhile, and may want to hear no more of it.
TEST_F(ShareBlueprintTest, PicturesAreSearchedBesideTheGame) {
  const Bytes packed = file(Design::decode(Design::hull_template(0)));
  const std::string path = Files::user() + "/code.png";
  ASSERT_EQ(Files::write(path, SharePng::make_qr(to_code(packed)).png()), FileError::NONE);
  SceneTree tree;
  TaskOf<ParsedBlueprint> given_up = from_file(tree.top(), path), search = from_file(tree.top(), path);
  given_up.stop();
  // The call came back before the picture was searched, so the game isn't held up.
  EXPECT_TRUE(search.running());
  // Waits for the background work; the frames after it let the waiting task go on with the result.
  Workers::finish();
  for (int frame = 0; frame < 2; ++frame) tree.frame(SceneTree::STEP);
  ASSERT_TRUE(search.result());
  EXPECT_EQ(search.result()->meta.id, from_bytes(packed).meta.id);
  // A stopped task stays without a result even though the workers have finished.
  EXPECT_FALSE(given_up.result());
}

TEST_F(ShareBlueprintTest, ChecksStrangersContents) {
  const std::string invalid = "车辆设计包含无效数值、路径或结构。";
  struct Case {
    // Gets the whole content and, for convenience, the design inside it; both lead to the same
    // data.
    std::string error;
    std::function<void(Dict content, Dict design)> edit;
  };
  const auto in_hull = [](const std::string& key, const Value& value) {
    // Key and value are captured by copy, because the function is called long after `in_hull` has
    // returned.
    return [=](Dict, const Dict& design) { design.dict("hull").set(key, value); };
  };
  const Case CASES[] = {
      {"缺少有效的车辆设计版本。", [](Dict, Dict design) { design.set("version", 33.5); }},
      {"此车辆使用设计格式 34。请更新游戏后再导入。", [](Dict, Dict design) { design.set("version", 34); }},
      {"蓝图包含当前游戏无法识别的车辆字段。请更新游戏。", [](Dict, Dict design) { design.set("sail", 1); }},
      {invalid, in_hull("x", 1e9)},
      {"", in_hull("x", 999'999'999)},
      {invalid, in_hull("x", "C:/tiger")},
      {"", in_hull("name", "C:/tiger")},
      {invalid, in_hull("x", "res://tiger")},
      {invalid, in_hull(std::string(73, 'k'), 1)},
      {invalid,
       [](Dict, const Dict& design) {
         // Each zero is fine by itself; it is their number that is refused. They compress so well
         // that the file stays small.
         Array many;
         while (many.size() < 1'000'000) many.push(0);
         design.dict("hull").set("x", many);
       }},
      {"蓝图缺少资产清单。", [](Dict content, Dict) { content.remove("assets"); }},
      {"蓝图资产清单无效。", [](Dict content, Dict) { content.dict("assets").set("liner", 1); }},
      {"当前游戏不支持蓝图中的资产类别 · sails",
       [](Dict content, Dict) { content.dict("assets").set("sails", Dict()); }},
      {"当前游戏缺少所需资产 · a, b, c, d",
       [](Dict, Dict design) {
         // Five unknown kinds are added but the message names four, so the list is cut short.
         for (const char* kind : {"a", "b", "c", "d", "e"})
           design.array("modules").push(Dict{{"type", kind}});
       }},
      {"当前游戏缺少所需资产 · 无效编号",
       [](Dict content, Dict) { content.dict("assets").dict("wheel").set(std::string(73, 'w'), true); }},
      {"当前游戏无法还原该结构或部件。请更新游戏或重新导出完整蓝图。",
       [](Dict, Dict design) { design.set("hull", 3); }},
      {"整车部件过多，无法试车和出战。请先减少车辆装饰（900 件）。",
       [](Dict, Dict design) {
         // The array shares its data with the design. It is emptied first so that the count in the
         // message is exactly 900.
         Array parts = design.array("accessories");
         parts.clear();
         while (parts.size() < 900) parts.push(Dict{{"type", "crate"}, {"p", Array{0.0, 0.0, 0.0}}});
       }},
  };
  for (const auto& [error, edit] : CASES) {
    // Each case starts from a new file, so no edit carries over to the next.
    const Bytes shared = edited(file(), [&](const Dict& content) { edit(content, content.dict("design")); });
    EXPECT_EQ(from_bytes(shared).error, error);
  }

  Dict deep;
  // Each round wraps the last result once more: after two it is {x: {x: {}}}. Nothing but the
  // depth is wrong with it.
  for (int i = 0; i < 24; ++i) deep = Dict{{"x", deep}};
  EXPECT_EQ(
      from_bytes(edited(file(), [&](Dict content) { content.dict("design").dict("hull").set("x", deep); }))
          .error,
      invalid);

  // Metadata of the wrong type falls back to defaults. The name consists only of characters that
  // are filtered out, so the default name is used.
  const auto odd = from_bytes(edited(file(), [](Dict content) {
    content.set("meta",
                Dict{{"parent", "x"}, {"origin", 3}, {"name", "\u202E\n"}, {"author", 5}, {"remix", 1}});
  }));
  EXPECT_EQ(odd.meta.name, "导入车辆");
  EXPECT_TRUE(odd.meta.parent.empty() && odd.meta.author.empty() && !odd.meta.remix);

  // copy() detaches the design, since an ordinary Dict copy would share the changes made below.
  Dict old = tank().copy();
  old.set("sail", 1);
  old.set("warehouse", Dict{{"name", "老虎"}});
  EXPECT_EQ(from_bytes(*Json::write(old)).meta.name, "老虎") << "old files lose what nobody knows";
}

TEST_F(ShareBlueprintTest, ChecksPictures) {
  const Bytes plain = picture(), card = SharePng::embed(plain, file());
  const auto body = [](const Bytes& png) { return SharePng::extract(png, MAX_PACKED); };
  // For `extract` a picture without a blueprint is no error; only `from_bytes` turns it into one.
  EXPECT_TRUE(body(plain).error.empty() && body(plain).blueprint.empty());
  EXPECT_EQ(from_bytes(plain).error, "这张图片不包含车辆蓝图。请使用原始 PNG、完整设计二维码或 .tmk 文件。");
  EXPECT_EQ(body(SharePng::embed(card, file())).error, "图片中的蓝图数据无效或超过大小上限。")
      << "two of them";
  EXPECT_EQ(SharePng::extract(card, 100).error, "图片中的蓝图数据无效或超过大小上限。");
  Bytes damaged = card;
  // The last 12 bytes of a PNG are its closing chunk, so 40 from the end still falls into the
  // blueprint before it.
  ++damaged[damaged.size() - 40];
  EXPECT_EQ(from_bytes(damaged).error, "图片中的蓝图数据已损坏。请重新下载原始文件。");
  // Removes just that closing chunk; everything before it is intact.
  const Bytes cut(card.begin(), card.end() - 12);
  EXPECT_EQ(from_bytes(cut).error, "PNG 文件不完整。请重新下载原始文件。");
  EXPECT_TRUE(SharePng::embed(cut, file()).empty());

  const auto preview = [](int width, int height) {
    return !SharePng::preview(Image(width, height, Image::Format::GREY).png()).empty();
  };
  // Side and area are both limited. 480 x 480 makes 230,400 pixels and passes; 640 x 361 makes
  // 231,040 and fails; 641 x 100 has far fewer, but is too wide.
  EXPECT_TRUE(preview(480, 480));
  EXPECT_FALSE(preview(641, 100));
  EXPECT_FALSE(preview(640, 361));
}

// Repeated with --gtest_repeat it goes on with other damage each time.
TEST_F(ShareBlueprintTest, SurvivesAnyDamage) {
  // The seed is fixed, so a first run does the same damage every time.
  static std::mt19937 dice(1);
  const Dict sample = Samples::read(-16)->design;
  const Bytes packed = file(sample, picture()), card = SharePng::embed(picture(), packed);
  const std::string code = to_code(packed);
  const std::string text = *Json::write(content_of(packed)), old = *Json::write(sample);
  const auto damaged = [&](Bytes bytes) {
    for (auto changes = 1 + dice() % 4; changes > 0; --changes) {
      const std::size_t at = dice() % bytes.size(),
                        length = std::min<std::size_t>(dice() % 12, bytes.size() - at);
      const std::size_t from = dice() % (bytes.size() - length);
      switch (dice() % 5) {
        case 0:
          bytes[at] = std::uint8_t(dice());
          break;
        case 1:
          bytes[at] ^= std::uint8_t(1 << dice() % 8);
          break;
        case 2:
          // The two ranges may overlap, which memcpy would not allow.
          std::memmove(&bytes[at], &bytes[from], length);
          break;
        case 3:
          if (bytes.size() > length + 1) bytes.erase(bytes.begin() + at, bytes.begin() + at + length);
          break;
        default:
          if (bytes.size() > 64 && dice() % 8 == 0) bytes.resize(dice() % bytes.size() + 1);
      }
    }
    return bytes;
  };
  // Numbers that fit the text but not the vehicle.
  const auto renumbered = [&](std::string json) {
    constexpr const char* NUMBERS[] = {"0",    "-1",  "1e8",  "1e-9", "2147483647",
                                       "-0.0", "3.5", "null", "[]",   "{}"};
    for (int changes = 1 + int(dice() % 3); changes > 0; --changes) {
      std::size_t at = json.find_first_of("0123456789", dice() % json.size());
      // Starting near the end may find no digit; that change is then simply used up.
      if (at == std::string::npos) continue;
      const std::size_t end = json.find_first_of(",]}", at);
      // Goes back to the start of the value, so all of it is replaced. In "x":12.5, a hit on the 5
      // leads back to just after the colon, and 12.5 becomes, say, null.
      at = json.find_last_of(":,[", at) + 1;
      if (end > at) json.replace(at, end - at, NUMBERS[dice() % std::size(NUMBERS)]);
    }
    return json;
  };
  int accepted = 0;
  for (int i = 0; i < 400; ++i) {
    // The first four kinds damage what travels, where the digest or the parser may stop it. The
    // last two damage the JSON and seal it again, so that the content checks are reached;
    // renumbering gets three of every eight rounds.
    const Bytes shared = i % 8 == 0   ? damaged(packed)
                         : i % 8 == 1 ? damaged(ByteView(code).copy())
                         : i % 8 == 2 ? damaged(card)
                         : i % 8 == 3 ? damaged(ByteView(old).copy())
                         : i % 8 == 4 ? sealed(compress(damaged(ByteView(text).copy())))
                                      : sealed(compress(renumbered(text)));
    const ParsedBlueprint arrived = from_bytes(shared);
    // Being refused is a good outcome here; the round has shown that reading the damage doesn't
    // crash.
    if (!arrived.error.empty()) continue;
    ++accepted;
    // What was let in is a vehicle like any other.
    EXPECT_EQ(identity(arrived.design), arrived.meta.id);
    EXPECT_EQ(from_bytes(pack(arrived.design, arrived.meta)).meta.id, arrived.meta.id);
    // The report isn't looked at: compiling must merely get through.
    Compiler::compile(arrived.design, {.draft_report = true});
  }
  // If everything were refused, the checks on accepted vehicles would never have run.
  EXPECT_GT(accepted, 0);
}

// ---- Texts

TEST(ShareTexts, AreCleanAndSafe) {
  // Outer spaces, the text direction mark, tab, newline and delete character all vanish without
  // leaving a gap.
  EXPECT_EQ(clean(" a\u202Eb\tc\n\x7F ", 24), "abc");
  EXPECT_EQ(clean("a\nb", 24, true), "a\nb");
  // The limit counts characters, not bytes: each of these takes three bytes in UTF-8.
  EXPECT_EQ(clean("一二三四五", 3), "一二三");
  // Separators become underscores and the final dot is dropped; a name with nothing left gets the
  // default.
  EXPECT_EQ(file_stem("a/b:c."), "a_b_c");
  EXPECT_EQ(file_stem("\x01\x02"), "车辆蓝图");
  EXPECT_EQ(file_stem(" . "), "车辆蓝图");
}

}  // namespace
}  // namespace tess
