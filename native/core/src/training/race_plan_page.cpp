/*
 * Builds a pace plan as one HTML page for the screen or the printer, with its styles inside so
 * that it needs no other file. racePlanHtml joins the pieces in page order: heading and summary, a
 * note if there is one, targets by gradient, the rider's own watts, the sections and a footer. The
 * helpers return closed pieces of markup and insert their text as it is. Free text, here the road
 * name and the plan's message, therefore has to pass through escapeHtml first.
 */
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/training/pacing.h"

namespace pv {
namespace {

// The class names have to match those written by the functions below; up and down, for example,
// are chosen in sectionTable. The print rule stands last because it weighs the same as the first
// body rule and wins only by coming later.
constexpr const char* styles =
    "body{font:14px/1.4 Segoe UI,Arial,sans-serif;color:#111;margin:28px;max-width:760px}"
    "h1{font-size:24px;margin:0 0 4px}"
    "h2{font-size:15px;margin:22px 0 6px;text-transform:uppercase;letter-spacing:.06em;color:#555}"
    "table{border-collapse:collapse;width:100%}"
    "td,th{padding:5px 8px;border-bottom:1px solid #ddd;text-align:right;font-variant-numeric:tabular-nums}"
    "td:first-child,th:first-child{text-align:left}th{font-size:12px;color:#555}"
    ".big td{font-size:20px;font-weight:600}.sum{display:flex;gap:26px;margin:10px 0 0}"
    ".sum div b{display:block;font-size:22px}.note{color:#a04a1c;margin-top:8px}"
    ".up{color:#a04a1c}.down{color:#2c5f9e}.foot{color:#777;font-size:12px;margin-top:18px}"
    "@media print{body{margin:10mm}}";

// Quotation marks stay as they are, so the result fits between tags but not inside an attribute.
// Going byte by byte is fine for UTF-8, where the bytes of longer characters never equal these
// three signs.
std::string escapeHtml(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    if (c == '<')
      escaped += "&lt;";
    else if (c == '>')
      escaped += "&gt;";
    else if (c == '&')
      escaped += "&amp;";
    else
      escaped += c;
  }
  return escaped;
}

std::string cell(const std::string& text) {
  return "<td>" + text + "</td>";
}

// The intensity is a share, so 0.85 prints as 85 %. The last closing tag in the format ends the
// block opened in the first string.
std::string summary(const PacePlan& plan, double ftp) {
  return "<div class=\"sum\"><div><b>" + clockTextRounded(plan.totalTime) + "</b>finish</div>" +
         formatString(
             "<div><b>%.0f W</b>average</div><div><b>%.0f W</b>normalised</div>"
             "<div><b>%.0f %%</b>of FTP (%.0f W)</div><div><b>%.0f</b>TSS</div></div>",
             plan.averagePower, plan.normalisedPower, plan.intensity * 100, ftp, plan.tss);
}

std::string classTable(const PacePlan& plan, double ftp, bool imperial) {
  std::string table =
      "<h2>Power by gradient</h2><table class=\"big\"><tr><th>Gradient</th><th>Target</th><th>% FTP</th>"
      "<th>Distance</th><th>Time</th></tr>";
  for (std::size_t i = 0; i < plan.classes.size(); ++i) {
    const PaceClassRow& row = plan.classes[i];
    // Absent classes are skipped inside the loop and not removed beforehand, because the index
    // also picks the label.
    if (!row.present) continue;
    // Watts of the rider's own win over coasting. The star points to the line that exactLine
    // writes under the table.
    const std::string target =
        row.coast && !row.hasExact ? "coast" : formatString("%.0f W%s", row.power, row.hasExact ? " *" : "");
    // Divides by the FTP, so that must be above 0: 240 W of 300 W gives 80 %.
    table += "<tr>" + cell(gradientClassLabels[i]) + cell(target) +
             cell(formatNumber("%.0f %%", row.power / ftp * 100)) +
             cell(distanceText(row.length, imperial, 1)) + cell(clockTextRounded(row.time)) + "</tr>";
  }
  return table + "</table>";
}

// Lists the highest percentage first, with commas between the entries and a full stop after the
// last: "+6 % 300 W, +4 % 250 W." An empty list gives no line at all.
std::string exactLine(const ExactPowers& exact) {
  if (exact.empty()) return "";
  std::string line = "<div class=\"foot\">* with your own watts:";
  for (auto entry = exact.rbegin(); entry != exact.rend(); ++entry)
    line += formatString(" %+d %% %.0f W%s", entry->first, entry->second,
                         std::next(entry) == exact.rend() ? "." : ",");
  return line + "</div>";
}

std::string sectionTable(const PacePlan& plan, bool imperial) {
  std::string table =
      "<h2>The road in sections</h2><table><tr><th>From</th><th>To</th><th>Section</th><th>Gradient</th>"
      "<th>Power</th><th>Time</th><th>Clock</th></tr>";
  for (const PaceSection& section : plan.sections) {
    // Only the sign of kind matters: above 0 is a climb, below 0 a descent and 0 is flat, which
    // gets no colour.
    const char* style = section.kind > 0 ? "up" : section.kind < 0 ? "down" : "";
    const char* name = section.kind > 0 ? "Climb" : section.kind < 0 ? "Descent" : "Flat";
    table +=
        "<tr>" + cell(distanceText(section.start, imperial, 1)) +
        cell(distanceText(section.end, imperial, 1)) + formatString("<td class=\"%s\">%s</td>", style, name) +
        cell(formatNumber("%+.1f %%", section.grade * 100)) + cell(formatNumber("%.0f W", section.power)) +
        cell(clockTextRounded(section.time)) + cell(clockTextRounded(section.clock)) + "</tr>";
  }
  return table + "</table>";
}

}  // namespace

std::string racePlanHtml(const PacePlan& plan, const RacePlanPage& page) {
  // Escaped once here, because the name goes into both the title and the heading.
  const std::string name = escapeHtml(page.roadName);
  std::string html = "<!doctype html><html><head><meta charset=\"utf-8\"><title>" + name +
                     " race plan</title><style>" + styles + "</style></head><body><h1>" + name +
                     "</h1><div>" + distanceText(plan.length, page.imperial, 1) +
                     " &middot; pace plan</div>" + summary(plan, page.rider.ftp);
  if (!plan.message.empty()) html += "<div class=\"note\">" + escapeHtml(plan.message) + "</div>";
  html += classTable(plan, page.rider.ftp, page.imperial) + exactLine(plan.exact) +
          sectionTable(plan, page.imperial);
  // Rolling resistance gets four decimals because its values are so small: 0.0032 would shrink to
  // 0.003 with the three that CdA gets.
  return html +
         formatString(
             "<div class=\"foot\">Rider and bike %.0f kg &middot; CdA %.3f &middot; rolling resistance %.4f%s"
             " &middot; still air. Made with Pelvantir.</div></body></html>",
             page.rider.massKg, page.rider.cda, page.rider.crr,
             page.measured ? " (measured from your ride)" : " (standard values)");
}

}  // namespace pv
