#pragma once
#include <string_view>

#include "studio/editor_view.h"
#include "studio/studio_ui.h"
#include "ui/ui_frame.h"

// The page of the world that is being edited: its panels over the 3D view. Nothing here takes the focus: the keys
// belong to the editor.
namespace pvw {

struct EditorPage {
  Ui& ui;
  Ui::Impl& impl;
  const EditorView& view;
  bool imperial = false;

  float units(float count) const { return count * impl.scale; }
  void ask(std::string_view action, std::string_view text = {}, std::int32_t index = -1,
           double value = 0) const;
  // The mouse belongs to the page there, not to the world.
  const UiRect& covers(const UiRect& rect) const;
  void heading(std::string_view text, float x, float baselineY) const;
  // Sends the action while the rider drags, with index 1, and once with 0 when he lets go.
  void slider(std::string_view label, std::string_view value, double now, double least, double most,
              std::string_view action, const UiRect& rect) const;
};

struct EditorPillLook {
  bool selected = false, enabled = true;
  float size = 15.5f;
};
bool editorPill(Ui::Impl& impl, std::string_view label, const UiRect& rect, const EditorPillLook& look = {});

void openObjectBrowser(const EditorPage& page);
void drawObjectBrowser(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawAdjustPanel(const EditorPage& page);  // of the selected object
void drawWorldChooser(Ui& ui, Ui::Impl& impl, UiFrame& frame);

}  // namespace pvw
