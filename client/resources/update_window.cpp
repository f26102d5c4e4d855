/*
 * Shows how far the unpacking of files has come, as a bar and a percentage. Nothing here sets
 * m_IsDecompress, so unless something else does, each ShowDecompress call sets up the texts and
 * widgets anew before it updates the progress.
 */
#include "client/resources/update_window.hpp"

#include "client/core/helper.hpp"

CLASS(UpdateWindow, LuaBehaviour);
FIELDS(UpdateWindow, Instance, m_IsDecompress, m_Background, m_LabelTitle, m_LabelTip, m_ButtonOK,
       m_ProgressBar, m_LabelProgress);

constexpr int kUnpacking = 9175, kOnlyOnce = 9176;

void UpdateWindow::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
}

void UpdateWindow::ShowDecompress(float progress) {
  SCRIPTED(UpdateWindow, ShowDecompress, progress);
  if (!m_IsDecompress) {
    m_Background->SetActive(true);
    m_ButtonOK->node->SetActive(false);
    m_LabelTitle->SetText(Helper::GetLanguage(kUnpacking));
    m_LabelTip->SetText(Helper::GetLanguage(kOnlyOnce));
    m_ProgressBar->node->SetActive(true);
    m_LabelProgress->node->SetActive(true);
  }
  // The cast cuts off the fraction: 0.999 shows 99%, and 100% appears only at 1.
  m_LabelProgress->SetText(std::to_string(static_cast<int>(progress * 100)) + "%");
  m_ProgressBar->SetValue(progress);
}

void UpdateWindow::DecompressFinish() {
  SCRIPTED(UpdateWindow, DecompressFinish);
  m_Background->SetActive(false);
  m_ProgressBar->node->SetActive(false);
  m_LabelProgress->node->SetActive(false);
}
