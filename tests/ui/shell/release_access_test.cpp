/*
 * Checks who gets past the entry gate, in fixtures that build on each other: a desktop, a phone
 * that needs consent to the privacy policy, and a store edition that needs a login as well. While
 * the gate is shut it keeps the whole tree paused, and it emits entry_granted each time it opens.
 * Consent is stored in a file or by the store, and logins are answered by a fake store from a list
 * of codes. Tests press the buttons by their text and look at the lock, the page shown and the
 * number of entries granted.
 */
#include "ui/shell/release_access.hpp"

#include "engine/core/json.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/ui/layer.hpp"
#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

constexpr const char* POLICY = "《Tessmark》隐私政策";
constexpr const char* LOGIN = "商店登录与实名认证";

class Gate : public FreshStage {
 protected:
  ReleaseAccess& open() {
    // Tests open several gates in a row to act out restarts. The old one goes first, so that two
    // gates don't compete for the pause, while granted goes on counting over all of them.
    if (gate) gate->free();
    gate = stage.add<ReleaseAccess>();
    // Connected before start(), since a gate that has nothing to ask may grant entry right there.
    gate->entry_granted.connect([this] { ++granted; });
    gate->start();
    stage.frames(2);
    return *gate;
  }
  bool shows(std::string_view text) { return stage.find(text) != nullptr; }
  // Both halves matter: a gate that refuses entry while the game runs on behind it would not count
  // as locked.
  bool locked() { return !gate->allowed() && stage.tree().paused(); }

  Handle<ReleaseAccess> gate;
  int granted = 0;
};

TEST_F(Gate, DesktopsWalkIn) {
  open();
  EXPECT_EQ(granted, 1);
  EXPECT_FALSE(gate->intercepts_back());
  auto& behind = stage.tree().add<Layer>().add<Button>("behind", "设置");
  // The policy page takes the focus from this button and has to hand it back on closing.
  behind.grab_focus();
  gate->show_policy();
  stage.frames();
  EXPECT_FALSE(shows("撤回隐私同意"));
  EXPECT_FALSE(stage.tree().paused());
  stage.click("返回设置");
  EXPECT_TRUE(behind.has_focus());
  EXPECT_EQ(Files::list(Files::user()).size(), 0u) << "nothing is recorded";
}

class PhoneGate : public Gate {
 protected:
  FeatureSwitch android{"android", true}, mobile{"mobile", true};
};

TEST_F(PhoneGate, AsksForConsentUntilItIsGivenAndKeepsIt) {
  const std::string record = Files::user("privacy-standalone.json");
  // Consent counts only from a readable record of the current version that says yes. Data that is
  // no dictionary, another version and a refusal each bring the question back.
  for (const char* stored : {"", "[1]", R"({"version": "2026-01-01.1", "accepted": true})",
                             R"({"version": "2026-11-22.3", "accepted": false})"}) {
    if (*stored) {
      ASSERT_EQ(Files::write(record, stored), FileError::NONE);
    }
    open();
    EXPECT_TRUE(locked() && shows(POLICY)) << stored;
  }
  stage.tree().notify(Notice::BACK);
  stage.key(KeyCode::ESCAPE);
  EXPECT_TRUE(gate->intercepts_back());

  // Consent that cannot be written down does not count, so the gate stays shut and the same button
  // can be tried again.
  Files::set_user_folder("/dev/null/nowhere");
  stage.tap("同意并继续");
  EXPECT_TRUE(locked() && shows("无法保存隐私选择，请重试。"));
  // The path was worked out before the folder was switched, so the true folder can be taken from
  // it.
  Files::set_user_folder(record.substr(0, record.rfind('/')));
  stage.tap("同意并继续");
  EXPECT_EQ(granted, 1);
  EXPECT_FALSE(stage.tree().paused());
  EXPECT_EQ(Json::load(record).content,
            Dict({{"version", "2026-11-22.3"}, {"accepted", true}, {"time", Clock::unix_seconds()}}));

  open();
  EXPECT_EQ(granted, 2) << "no page any more";
  gate->show_policy();
  stage.frames();
  // Withdrawing takes two steps. Keeping the consent leads back to the policy; confirming locks
  // the game at once and clears the flag on disk.
  stage.tap("撤回隐私同意");
  stage.tap("保留同意");
  EXPECT_TRUE(gate->allowed() && shows(POLICY));
  stage.tap("撤回隐私同意");
  stage.tap("确认撤回");
  EXPECT_TRUE(locked() && shows("同意并继续"));
  EXPECT_FALSE(Json::load(record).content.dict().flag("accepted"));
}

class StoreGate : public PhoneGate {
 protected:
  // Each login gets the next list of answers, 0.1 seconds apart.
  void answers(const std::vector<std::vector<int>>& logins) {
    Array lists;
    for (const auto& codes : logins) {
      Array list;
      // The size is read before the push, so the first code comes after 0.1 seconds, the second
      // after 0.2 and so on.
      for (int code : codes) list.push(Array{0.1 * double(list.size() + 1), code});
      lists.push(list);
    }
    store.script.set("logins", lists);
  }
  void open_with_consent() {
    // Must be in place before open(), because the gate looks for earlier consent when it starts.
    store.script.set("policy_record", R"({"version": "2026-11-22.3", "accepted": true})");
    open();
  }

  FeatureSwitch edition{"tessmark_store", true};
  // Registered under the plugin's name, by which the gate finds it. The last test leaves it out to
  // act as a phone without the plugin.
  FakeStore& store = stage.tree().add_service<FakeStore>(TessmarkStore::NAME, Dict());
};

TEST_F(StoreGate, LetsInWhomTheStoreLetsIn) {
  answers({{10, 20, 30, 500, 500}, {500}});
  open();
  stage.tap("同意并继续");
  EXPECT_TRUE(locked() && shows(LOGIN));
  stage.tap("隐私政策");
  stage.tap("返回登录");
  stage.tap("使用商店账号登录");
  // Codes 10, 20 and 30 arrive one in each 0.1 seconds, and each only changes the text. The two
  // 500s follow within the next 0.3 seconds.
  for (const char* text : {"正在初始化商店服务……", "正在登录商店账号……", "正在检查实名认证与防沉迷状态……"}) {
    pass(0.1);
    EXPECT_TRUE(locked() && shows(text)) << text;
  }
  pass(0.3);
  EXPECT_EQ(granted, 1) << "a second 500 changes nothing";

  stage.tree().notify(Notice::APP_PAUSED);
  EXPECT_TRUE(locked() && !gate->intercepts_back());
  // Coming back starts a login by itself, which uses up the second list. Until its 500 arrives the
  // game stays locked.
  stage.tree().notify(Notice::APP_RESUMED);
  stage.frames(2);
  EXPECT_TRUE(locked() && shows("正在验证游戏权限"));
  pass(0.2);
  EXPECT_EQ(granted, 2);
  EXPECT_FALSE(stage.tree().paused());
}

TEST_F(StoreGate, ThrowsOutWhomTheStoreThrowsOut) {
  // One list for each login below: let in and then out of playing time, told to switch accounts,
  // an unknown code, cancelled, timed out, let in. Only the account switch and the player's own
  // logout call the store's logout.
  answers({{500, 1050}, {1001}, {777}, {}, {}, {500}});
  open_with_consent();
  stage.tap("使用商店账号登录");
  pass(0.3);
  EXPECT_EQ(granted, 1);
  EXPECT_TRUE(locked() && shows("可玩时长已用完。")) << "while he plays";
  EXPECT_EQ(store.logouts, 0);

  stage.tap("使用商店账号登录");
  pass(0.2);
  EXPECT_TRUE(shows("请切换账号后重新认证。"));
  EXPECT_EQ(store.logouts, 1);
  stage.tap("使用商店账号登录");
  pass(0.2);
  EXPECT_TRUE(shows("认证未完成，请重试。"));

  stage.tap("使用商店账号登录");
  stage.tap("取消");
  EXPECT_TRUE(shows("已取消登录或实名，可重新开始。"));
  // Answers to a login that was cancelled must neither let anyone in nor change the message.
  store.access_result.emit(500);
  store.access_result.emit(1030);
  stage.frames();
  EXPECT_TRUE(locked() && shows("已取消登录或实名，可重新开始。")) << "too late";

  stage.tap("使用商店账号登录");
  clock.advance(90);
  stage.frames(2);
  EXPECT_TRUE(locked() && shows("验证超时，请重试。"));

  stage.tap("使用商店账号登录");
  pass(0.2);
  gate->show_policy();
  stage.frames();
  stage.tap("退出商店登录");
  EXPECT_TRUE(locked() && shows(LOGIN));
  EXPECT_EQ(store.logouts, 2);
}

TEST_F(PhoneGate, WithoutTheStoresPluginNobodyEnters) {
  const FeatureSwitch edition("tessmark_store", true);
  open();
  stage.tap("同意并继续");
  // The store edition keeps its consent in a file of its own, apart from the standalone one.
  EXPECT_TRUE(Files::exists(Files::user("privacy-store.json")));
  stage.tap("使用商店账号登录");
  EXPECT_TRUE(locked() && shows("认证服务不可用，请检查网络后重试。"));
}

}  // namespace
}  // namespace tess
